#pragma once

#include "Tools/Tool.h"

// Runs the tests that use an app as a person does.
class TestAppTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "App"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
