#pragma once

#include "Tools/Tool.h"

// Has a short clip made.
class GenerateVideoTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Video"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    void prepare(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
