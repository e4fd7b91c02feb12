#pragma once

#include "Tools/Tool.h"

// Begins something that a blueprint makes.
class StartCreationTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Create"; }
    QString summary(const QString &input) const override;
    ToolOutput run(const QString &input, const ToolContext &context) const override;
};
