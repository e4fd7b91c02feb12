#pragma once

#include "Tools/Tool.h"

// Lists what the workspace has, and arranges it for the Chief of Staff.
class OrganizeTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Organize"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool isLookup(const ToolInput &input) const override;
};
