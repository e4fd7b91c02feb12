#pragma once

#include "Tools/Tool.h"

// Finds documents and assets in the session's knowledge bundles.
class SearchKnowledgeTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Knowledge"; }
    QString summary(const QString &input) const override;
    ToolOutput run(const QString &input, const ToolContext &context) const override;
    bool isLookup(const QString &) const override { return true; }
};
