#pragma once

#include "Tools/Tool.h"

// Has a short clip made.
class GenerateVideoTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Video"; }
    std::optional<PermissionRequest> permissionRequest(const QString &input, const ToolContext &context) const override;
    void prepare(const QString &input, const ToolContext &context) const override;
    QString summary(const QString &input) const override;
    ToolOutput run(const QString &input, const ToolContext &context) const override;
};
