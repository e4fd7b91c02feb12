#pragma once

#include "Tools/Tool.h"

// Puts finished stages together again after a change.
class ReviseCreationTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Creation"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
