#pragma once

#include "Tools/Tool.h"

// Asks another of the user's agents, and waits for its reply.
class AskAgentTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Ask"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
