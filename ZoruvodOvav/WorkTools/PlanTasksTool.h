#pragma once

#include "Tools/Tool.h"

// Sets the plan of the session's project, once the user has approved it.
class PlanTasksTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Plan"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
