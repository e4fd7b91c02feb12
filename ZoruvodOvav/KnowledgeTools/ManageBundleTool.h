#pragma once

#include "Tools/Tool.h"

// Lists the library's bundles, asks for one, and makes, brings in or packs bundles.
class ManageBundleTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Knowledge"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
