#pragma once

#include "Tools/Tool.h"

// What creations do on ports of this computer: their programs, and their files shown to browsers. A name means only what runs for the
// session's own workspace.

class StartServiceTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Service"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};

class ReadServiceTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Service"; }
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
    bool leavesNothing(const ToolInput &) const override { return true; }
};

class StopServiceTool : public Tool {
public:
    const ToolDefinition &definition() const override;
    QString label() const override { return "Service"; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &context) const override;
    QString summary(const ToolInput &input) const override;
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override;
};
