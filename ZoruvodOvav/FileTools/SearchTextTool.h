#pragma once

#include "Tools/Tool.h"

// Finds the lines that hold a text, in a file or in all text files of a folder.
class SearchTextTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Search"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool isLookup(const ToolInput &) const override { return true; }
};
