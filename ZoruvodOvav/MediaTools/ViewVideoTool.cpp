#include "MediaTools/ViewVideoTool.h"

#include "Platform/Json.h"
#include "Sessions/Saved/ReadMarks.h"
#include "Tools/Shared/FileTool.h"
#include "Tools/Shared/VideoTools.h"

#include <QFileInfo>

const ToolDefinition &ViewVideoTool::definition() const
{
    static const ToolDefinition definition{.name = "view_video",
        .description = "Look at a video file (mp4 or mov): you're told its length, its size and whether it has sound, and shown stills "
                       "taken from it, evenly spaced from start to end (3 unless you ask for more, up to 8). Use it to check a clip or a "
                       "finished film. You can't hear it or see it move.",
        .inputSchema = R"json({"type": "object", "properties": {
"path": {"type": "string", "description": "The video's path; a relative one starts in this session's folder"},
"stills": {"type": "integer", "description": "How many stills, 1 to 8. Default: 3"}
}, "required": ["path"]})json",
        .strict = false};
    return definition;
}

std::optional<PermissionRequest> ViewVideoTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    return FileTool::request("Read", FileTool::path(input, context), "Look at this video?");
}

QString ViewVideoTool::summary(const ToolInput &input) const
{
    return FileTool::summary(input);
}

ToolOutput ViewVideoTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QString file = FileTool::judgedPath(input, context), path = PathPattern::abbreviated(file);
    if (!QFileInfo::exists(file))
        return ToolOutput::refused("There's no file at " + path + '.', "Not found");
    ReadMarks::take(file, *context.outsideContent);
    const qint64 stills = std::clamp<qint64>(JsonObject::integer(input.fields(), "stills").value_or(3), 1, 8);
    const ToolOutput output = VideoTools::shown(file, context, "", int(stills));
    return output.succeeded ? output : ToolOutput::refused(path + " isn't a video that can be read (mp4 or mov).", "Not a video");
}
