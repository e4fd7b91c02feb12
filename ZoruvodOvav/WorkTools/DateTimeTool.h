#pragma once

#include "Tools/Tool.h"

// Tells the date, the time and the time zone.
class DateTimeTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Time"; }
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool leavesNothing(const ToolInput &) const override { return true; }
};
