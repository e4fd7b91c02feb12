#pragma once

#include "Tools/Tool.h"

// Leaves a report for the agent's main chat.
class TellMainChatTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Report"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
