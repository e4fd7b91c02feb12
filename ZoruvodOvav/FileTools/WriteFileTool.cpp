#include "FileTools/WriteFileTool.h"

#include "Formats/Diff.h"
#include "Platform/Text.h"
#include "Platform/Wording.h"

const ToolDefinition &WriteFileTool::definition() const
{
    static const ToolDefinition definition{.name = "write_file",
        .description = "Create a text file on the user's " MACHINE
                       ", or replace everything in one, with the given text. Use it for a new file or a full rewrite; to change part of a "
                       "file, use edit_file instead. A path can start with ~ (the home folder); a relative path starts in the session's "
                       "folder. Missing folders are made. The user may need to approve it, and may say no.",
        .inputSchema = R"json({"type": "object", "properties": {
"path": {"type": "string", "description": "The file, e.g. ~/Documents/notes.txt"},
"content": {"type": "string", "description": "Everything the file should hold"}
}, "required": ["path", "content"], "additionalProperties": false})json",
        .strict = true};
    return definition;
}

static QString contentOf(const QString &input)
{
    return JsonObject::text(FileTool::fields(input), "content").value_or("");
}

static PermissionRequest requestFor(const QString &path, const std::optional<QString> &before, const QString &content)
{
    return FileTool::request(
        "Edit", path, before ? "Replace everything in this file?" : "Create this file?", Diff::text(before.value_or(""), content, 2, 80));
}

std::optional<PermissionRequest> WriteFileTool::permissionRequest(const QString &input, const ToolContext &context) const
{
    const QString path = FileTool::path(input, context);
    FileTool::leaveBundlesAlone(path);
    return requestFor(path, FileTool::text(path), contentOf(input));
}

ToolOutput WriteFileTool::run(const QString &input, const ToolContext &context) const
{
    const QString path = FileTool::path(input, context), content = contentOf(input);
    const std::optional<QString> before = FileTool::text(path);
    context.holdTo(requestFor(path, before, content));
    FileTool::write(content, path);
    if (!before)
        return {.text = "Created " + path + '.',
            .summary = "Created, " + Text::counted(content.count('\n') + (content.endsWith('\n') ? 0 : 1), "line")};
    const Diff::Counts counts = Diff::counts(*before, content);
    return {.text = "Replaced everything in " + path + '.',
        .summary = QString("Replaced: +%1 −%2 lines").arg(counts.added).arg(counts.removed)};
}
