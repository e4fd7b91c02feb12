#pragma once

#include "Tools/Tool.h"

// Tells a model what a connector's tools do and take.
class UseConnectorTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Connector"; }
    QString summary(const QString &input) const override;
    ToolOutput run(const QString &input, const ToolContext &context) const override;
};

// Runs one of them.
class CallConnectorTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Connector"; }
    QString summary(const QString &input) const override;
    std::optional<PermissionRequest> permissionRequest(const QString &input, const ToolContext &context) const override;
    ToolOutput run(const QString &input, const ToolContext &context) const override;
};
