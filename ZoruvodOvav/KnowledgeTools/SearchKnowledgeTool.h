#pragma once

#include "Tools/Tool.h"

// Finds documents and assets in the session's knowledge bundles.
class SearchKnowledgeTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Knowledge"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool isLookup(const ToolInput &) const override { return true; }
};
