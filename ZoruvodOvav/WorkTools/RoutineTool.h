#pragma once

#include "Records/Routine.h"
#include "Tools/Tool.h"

// Lists the workspace's routines, and makes and changes them.
class RoutineTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Routine"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;

    static QString describe(const Routine &routine);
};
