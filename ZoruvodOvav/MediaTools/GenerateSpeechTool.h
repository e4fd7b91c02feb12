#pragma once

#include "Tools/Tool.h"

// Has a text spoken, by one voice or two.
class GenerateSpeechTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Speech"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
