#pragma once

#include "Knowledge/KnowledgeAsset.h"
#include "Tools/Tool.h"

// Reads a bundle's index, one of its documents, or assets.
class ReadKnowledgeTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Knowledge"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool isLookup(const ToolInput &) const override { return true; }

    // An asset as lists name it: "assets/a.jpg (picture, 12 KB): what it shows".
    static QString line(const KnowledgeAsset &asset);
};
