#pragma once

#include "Tools/Tool.h"

// Marks how far a task has come.
class UpdateTaskTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Task"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
