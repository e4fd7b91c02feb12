#pragma once

#include "Tools/Shared/FileTool.h"
#include "Tools/Tool.h"

// Replaces one piece of a text file, which must stand there exactly once.
class EditFileTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Edit"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override { return FileTool::summary(input); }
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
