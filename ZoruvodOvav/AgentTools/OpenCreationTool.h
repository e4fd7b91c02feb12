#pragma once

#include "Tools/Tool.h"

// Carries on a creation, also from an earlier stage.
class OpenCreationTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Creation"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
