#pragma once

#include "Tools/Tool.h"

// Hands tasks of the project's plan to their owners, and brings back what each of them did.
class AssignTasksTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Assign"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
