#pragma once

#include "Tools/Tool.h"

// Tells a model what is in a sound file.
class HearAudioTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Hear"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool leavesNothing(const ToolInput &) const override { return true; }
};
