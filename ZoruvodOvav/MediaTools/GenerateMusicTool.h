#pragma once

#include "Tools/Tool.h"

// Has a piece of music made.
class GenerateMusicTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Music"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
