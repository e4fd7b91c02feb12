#pragma once

#include "Tools/Tool.h"

// Tells a model what a connector's tools do and take. An MCP server that doesn't run yet is started for that, when the user allows it.
class UseConnectorTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Connector"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool leavesNothing(const ToolInput &) const override { return true; }
};

// Runs one of them.
class CallConnectorTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Connector"; }
    QString summary(const ToolInput &input) const override;
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
