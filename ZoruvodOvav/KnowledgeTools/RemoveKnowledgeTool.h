#pragma once

#include "Tools/Tool.h"

// Takes a document or an asset out of a bundle.
class RemoveKnowledgeTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Knowledge"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
