#pragma once

#include "Tools/Tool.h"

// Writes a document of a bundle, changes a part of one, or keeps a file as an asset.
class WriteKnowledgeTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Knowledge"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
