#include "MediaTools/GenerateVideoTool.h"

#include "MediaTools/ClipOrders.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Tools/Shared/ModelOffers.h"
#include "Tools/Shared/VideoTools.h"

const ToolDefinition &GenerateVideoTool::definition() const
{
    static const ToolDefinition definition{.name = "generate_video",
        .description = "Make a video clip of 1 to 15 seconds, with sound, and save it as an MP4 file in this session's folder. Video is "
                       "the most expensive thing you can make: 3 cents a second at 720p on the standard model, 14 cents a second on the "
                       "one that speaks, and the user is asked first, with the cost. So settle what a clip shows before making it (start "
                       "it from a still picture with `first_frame`, which also fixes how everything looks), keep clips short, and never "
                       "make one again just to see if it comes out better. Describe what happens during the clip, in order: who moves and "
                       "how, what the camera does, and what's heard. `use` picks the model: \"standard\" for most clips; \"speech\" when "
                       "someone speaks on screen (put their words in the prompt in quotation marks, and give `voices`). A clip takes a "
                       "minute or more to make. You're shown three stills from the result: check them.",
        .inputSchema = R"json({"type": "object", "properties": {
"prompt": {"type": "string", "description": "What happens in the clip: the action, the camera, the sound. With references or voices, name them in order as <IMAGE_1>, <IMAGE_2> (the first frame, if given, is <IMAGE_0>) and <AUDIO_0>, <AUDIO_1>"},
"file": {"type": "string", "description": "Where to save it, in this session's folder, e.g. clips/03.mp4"},
"seconds": {"type": "integer", "description": "Its length, 1 to 15. Default: 5"},
"use": {"type": "string", "enum": ["standard", "speech"], "description": "standard (the user's model for video, or the cheap one) or speech (the model with voices, for clips where someone speaks). Default: standard"},
"model": {"type": "string", "enum": ["economic", "premium"], "description": "Leave out, for the user's default model. economic: a cheaper model, for a rough try. premium: a better one, only when the default can't do what's needed. One the user has added is used; if they've added none of that kind, their default is, and the result says so. Not for a clip with speech"},
"first_frame": {"type": "string", "description": "A picture (png, jpeg or webp, in this session's folder) the clip starts from: its first frame. The clip takes its shape"},
"last_frame": {"type": "string", "description": "A picture the clip ends on (speech model only)"},
"references": {"type": "array", "description": "Pictures of who and what is in the clip, to keep them looking the same (speech model only; up to 14)", "items": {"type": "string"}},
"voices": {"type": "array", "description": "Preset voices for those who speak, up to 3 (speech model only): eve (a woman, lively), ara (a woman, warm), leo (a man, commanding), rex (a man, clear and confident), sal (smooth, neither). Give a character the same voice in every clip. An unknown name is refused with the list of names", "items": {"type": "string"}},
"resolution": {"type": "string", "enum": ["480p", "720p", "1080p"], "description": "Default: 720p. 1080p costs several times more"},
"aspect_ratio": {"type": "string", "description": "Its shape when there's no first frame: 16:9 (default), 9:16, 1:1, 4:3, 3:4, 3:2, 2:3, 21:9"}
}, "required": ["prompt", "file"]})json",
        .strict = false};
    return definition;
}

std::optional<PermissionRequest> GenerateVideoTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    const VideoPlan plan = VideoPlan::of(input, context);
    return plan.permission(ClipOrders::isOpen(plan.call()));
}

void GenerateVideoTool::prepare(const ToolInput &input, const ToolContext &context) const
{
    if (!context.offers)
        return;
    try {
        const VideoPlan plan = VideoPlan::of(input, context);
        ModelOffers::settle(ModelCategory::Video, plan.request.model.reference(), plan.request.model.name, plan.missing, context);
    } catch (const Failure &) {
        // The agent hears of it when the call asks to run.
    }
}

QString GenerateVideoTool::summary(const ToolInput &input) const
{
    QStringList parts = input.written({"file"});
    if (const std::optional<qint64> seconds = JsonObject::integer(input.fields(), "seconds"))
        parts.append(QString::number(*seconds) + 's');
    return (parts + input.written({"use"})).join(" · ");
}

ToolOutput GenerateVideoTool::run(const ToolInput &input, const ToolContext &context) const
{
    const VideoPlan plan = VideoPlan::of(input, context);
    if (!context.apiKey)
        return ToolOutput::refused("Making video isn't available here.", "Not available");
    try {
        const PaidWork::Result result = ClipOrders::get(plan, context);
        if (const auto *end = std::get_if<ToolOutput>(&result))
            return *end;
        const QString file = std::get<QString>(result);
        const ClipOrders::Got got = ClipOrders::got(plan, context);
        const QString saying = "Saved " + PathPattern::abbreviated(file) + " (made with " + plan.request.model.name + ", " +
            (got.isPriceKnown ? "$" : "about $") + QString::number(got.cost, 'f', 2) + ")." +
            (got.wasOrdered ? " This call had ordered it before, so it wasn't paid for again." : "") + Text::following(" ", plan.note);
        const ToolOutput output = PaidWork::answer(file, [&] { return VideoTools::shown(file, context, saying, 3); });
        ClipOrders::answered(plan.call());
        return output;
    } catch (const VideoFailure &failure) {
        return ToolOutput::refused(
            failure.message(), failure.blocked() ? "Refused by the provider" : Text::shortened(failure.message(), 110));
    }
}
