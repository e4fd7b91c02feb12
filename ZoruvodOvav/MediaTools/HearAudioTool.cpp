#include "MediaTools/HearAudioTool.h"

#include "MediaTools/AudioTools.h"
#include "Sessions/Saved/ReadMarks.h"
#include "Tools/Shared/FileTool.h"

#include <QFileInfo>

const ToolDefinition &HearAudioTool::definition() const
{
    static const ToolDefinition definition{.name = "hear_audio",
        .description = "Find out what's in a sound file (wav, mp3, m4a) in this session's folder: its length, how loud it is, and the "
                       "words a listening model hears in it. You can't hear, so use it to check a recording says what it should, and a mix "
                       "is whole. It tells you nothing of how a voice sounds or what music is like.",
        .inputSchema = R"json({"type": "object", "properties": {
"path": {"type": "string", "description": "The sound file, e.g. audio.m4a"}
}, "required": ["path"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

std::optional<PermissionRequest> HearAudioTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    return FileTool::requestToRead(input, context);
}

QString HearAudioTool::summary(const ToolInput &input) const
{
    return input.isJson() ? FileTool::summary(input) : QString();
}

ToolOutput HearAudioTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QString file = FileTool::judgedPath(input, context), path = PathPattern::abbreviated(file);
    if (!QFileInfo::exists(file))
        return ToolOutput::refused("There's no file at " + path + '.', "Not found");
    ReadMarks::take(file, *context.outsideContent);
    const std::optional<AudioTools::Description> description = AudioTools::described(file, context);
    if (!description)
        return ToolOutput::refused(path + ": It couldn't be read as sound.", "not readable");
    return {.text = path + ": " + description->text, .summary = description->length};
}
