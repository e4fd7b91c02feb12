#pragma once

#include "Tools/Shared/FileTool.h"
#include "Tools/Tool.h"

// Reads the words of a document that isn't a text file.
class ReadDocumentTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Read"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override
    {
        return FileTool::requestToRead(input, context);
    }
    QString summary(const ToolInput &input) const override { return FileTool::summary(input); }
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool isLookup(const ToolInput &) const override { return true; }
};
