#pragma once

#include "Tools/Tool.h"

// Takes a document or an asset out of a bundle.
class RemoveKnowledgeTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Knowledge"; }
    std::optional<PermissionRequest> permissionRequest(const QString &input, const ToolContext &context) const override;
    QString summary(const QString &input) const override;
    ToolOutput run(const QString &input, const ToolContext &context) const override;
};
