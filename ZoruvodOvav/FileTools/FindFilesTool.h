#pragma once

#include "Tools/Tool.h"

// Finds files by their names, in a folder and all below it.
class FindFilesTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Find"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool isLookup(const ToolInput &) const override { return true; }
};
