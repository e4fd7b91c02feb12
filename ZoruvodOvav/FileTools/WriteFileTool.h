#pragma once

#include "Tools/Shared/FileTool.h"
#include "Tools/Tool.h"

// Creates a text file, or replaces everything in one.
class WriteFileTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Write"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override { return FileTool::summary(input); }
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
