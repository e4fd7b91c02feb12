#pragma once

#include "Tools/Tool.h"

#include <chrono>

// Runs a command line in the session's folder.
class TerminalTool : public Tool {
public:
    explicit TerminalTool(std::chrono::seconds limit = std::chrono::seconds(120)) : limit_(limit) { }

    const ToolDefinition &definition() const override;
    QString label() const override { return "Terminal"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;

private:
    const std::chrono::seconds limit_;
};
