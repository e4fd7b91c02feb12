#pragma once

#include "Tools/Tool.h"

// Loads a skill into the conversation.
class SkillTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Skill"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool leavesNothing(const ToolInput &) const override { return true; }
};
