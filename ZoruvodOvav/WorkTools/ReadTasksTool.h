#pragma once

#include "Tools/Tool.h"

// Shows the plan as it stands.
class ReadTasksTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Tasks"; }
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool leavesNothing(const ToolInput &) const override { return true; }
};
