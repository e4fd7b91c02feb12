#pragma once

#include "Tools/Tool.h"

// Begins something that a blueprint makes.
class StartCreationTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Create"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
