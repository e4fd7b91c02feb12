#pragma once

#include "Tools/Tool.h"

// Finds the lines that hold a text, in a file or in all text files of a folder.
class SearchTextTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Search"; }
    std::optional<PermissionRequest> permissionRequest(const QString &input, const ToolContext &context) const override;
    QString summary(const QString &input) const override;
    ToolOutput run(const QString &input, const ToolContext &context) const override;
    bool isLookup(const QString &) const override { return true; }
};
