#pragma once

#include "Tools/Tool.h"

// Has short-lived helpers look several things up at the same time.
class SendDronesTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Drones"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool bringsOutsideContent(const ToolInput &, const ToolContext &) const override { return true; }
};
