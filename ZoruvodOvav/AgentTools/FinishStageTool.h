#pragma once

#include "Tools/Tool.h"

// Finishes the stage that a creation is at: nothing else does.
class FinishStageTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Stage"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
