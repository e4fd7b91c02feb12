#pragma once

#include "Tools/Tools.h"

// A tool of one test's own.
class PlayedTool : public Tool {
public:
    using Run = std::function<ToolOutput(const QString &input, const ToolContext &context)>;
    using Request = std::function<std::optional<PermissionRequest>(const QString &input)>;

    PlayedTool(const QString &name, const QString &label, Run run, Request request = {}) :
        definition_{.name = name, .description = "", .inputSchema = "{}"}, label_(label), run_(std::move(run)), request_(std::move(request))
    {
    }

    const ToolDefinition &definition() const override { return definition_; }
    QString label() const override { return label_; }
    std::optional<PermissionRequest> permissionRequest(const ToolInput &input, const ToolContext &) const override
    {
        return request_ ? request_(input.asWritten()) : std::nullopt;
    }
    ToolOutput run(const ToolInput &input, const ToolContext &context) const override { return run_(input.asWritten(), context); }

    // What a command line asks for; the input is the line itself.
    static std::optional<PermissionRequest> forCommand(const QString &line);

private:
    ToolDefinition definition_;
    QString label_;
    Run run_;
    Request request_;
};

// One that only looks something up.
class PlayedLookup : public PlayedTool {
public:
    using PlayedTool::PlayedTool;
    bool isLookup(const ToolInput &) const override { return true; }
};
