#pragma once

#include "Tools/Tool.h"

// Searches all that was ever said in the agent's main chat.
class SearchChatTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Recall"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool leavesNothing(const ToolInput &) const override { return true; }
};
