#pragma once

#include "Tools/Tool.h"

// Makes a new agent for the session's project.
class CreateAgentTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Agent"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
