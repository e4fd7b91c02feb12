#pragma once

#include "Tools/Tool.h"

// Moves a piece of work into a thread of its own: one of the agent's, or a chat with others.
class StartThreadTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Thread"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
