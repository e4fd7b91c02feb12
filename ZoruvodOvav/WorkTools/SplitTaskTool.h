#pragma once

#include "Tools/Tool.h"

// Divides a task that is a team's among its members.
class SplitTaskTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Split"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
