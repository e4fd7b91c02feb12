#pragma once

#include "Tools/Tool.h"

// Shows a page of a service that runs on this computer, as a browser draws it.
class ViewPageTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Page"; }
    // Only a picture that is kept needs one.
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
