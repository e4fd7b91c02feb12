/*
 * Has a piece of music made from a description and saved as an MP3 file. The permission request
 * and the run each build a Plan from the input, and the run holds its own against what was judged
 * before it spends anything. The plan then goes to AudioTools::made(), which buys, saves and
 * describes the sound.
 */
#include "MediaTools/GenerateMusicTool.h"

#include "MediaTools/AudioTools.h"
#include "Platform/Failure.h"
#include "Providers/Media/GoogleMusic.h"
#include "Records/Spending.h"

const ToolDefinition &GenerateMusicTool::definition() const
{
    // Built once, on the first call, so the returned reference stays valid.
    static const ToolDefinition definition{.name = "generate_music",
        .description = "Make a piece of music from a description and save it as an MP3 file in this session's folder. A \"clip\" is thirty "
                       "seconds (4 cents): a theme, a bed to play under speech, a loop. A \"song\" runs a couple of minutes (8 cents) and "
                       "can be sung: give its length (\"a 2-minute song\") and, for sung words, the lyrics or what they're about. Describe "
                       "the genre, the instruments, the tempo and the mood, and how it starts and ends; for music under a voice, say "
                       "\"Instrumental only, no vocals\", and ask for something sparse and steady. Never ask for a named artist's sound or "
                       "an existing song: the provider refuses. The user is asked first, with the cost. You can't hear it: you're told its "
                       "length, and any lyrics that came with it. Don't make one again just to see if it comes out better.",
        .inputSchema = R"json({"type": "object", "properties": {
"prompt": {"type": "string", "description": "The music: genre, instruments, tempo, mood, how it starts and ends"},
"file": {"type": "string", "description": "Where to save it, in this session's folder or a creation's, e.g. music.mp3"},
"kind": {"type": "string", "enum": ["clip", "song"], "description": "clip: 30 seconds. song: a couple of minutes. Left out: whichever the user has made their default, or else a clip"}
}, "required": ["prompt", "file"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

QString GenerateMusicTool::summary(const ToolInput &input) const
{
    return input.written({"file", "kind"}).join(" · ");
}

namespace {

// All that a call will do, worked out from its input and context alone. What the user is asked and
// what is then bought come from the same fields.
struct Plan {
    MusicRequest request;
    Destination file;

    // In dollars. The same value goes into the question and into the Job, so the amount shown is
    // the amount counted.
    double price() const { return GoogleMusic::price(request.model.id).value_or(0); }
    PermissionRequest permission() const
    {
        const QString amount = Spending::amount(price()), &id = request.model.id;
        // with() adds what the user has to know about a file that would be replaced.
        return file.with({.tool = "Music",
            .subject = id,
            .actions = {{{id}}},
            .question = "Make this music? It costs " + amount + '.',
            .preview = "→ " + PathPattern::abbreviated(file.path) + '\n' + request.model.name + " · " + request.model.use + " · " + amount +
                "\n\n" + request.prompt});
    }
};

}

static SoundModel modelFor(const QString &kind, const ToolContext &context)
{
    // Relies on the order of models(): the clip model first, the song model second.
    const SoundModel &clip = GoogleMusic::models()[0], &song = GoogleMusic::models()[1];
    if (kind == "song")
        return song;
    // Anything but "song" and "clip", also no kind at all, takes the user's default, and the clip
    // model if there is none. The call's own models are used for that when it has them, or else
    // those in the file.
    return kind == "clip" ? clip : GoogleMusic::defaultMusic(context.models.value_or(AddedModels::file())).value_or(clip);
}

static Plan planOf(const ToolInput &input, const ToolContext &context)
{
    // An empty prompt fails before the destination is looked at.
    const QString prompt = input.checked().text("prompt");
    if (prompt.isEmpty())
        throw Failure("Describe the music, in prompt.");
    // The ending is fixed, so "theme.wav" is saved as "theme.mp3".
    return {.request = {.model = modelFor(input.text("kind"), context), .prompt = prompt},
        .file = AudioTools::destination(input.text("file"), "mp3", context)};
}

std::optional<PermissionRequest> GenerateMusicTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    // A missing prompt or a bad place throws here, before the user is asked anything.
    return planOf(input, context).permission();
}

ToolOutput GenerateMusicTool::run(const ToolInput &input, const ToolContext &context) const
{
    const Plan plan = planOf(input, context);
    // Comes before the purchase: if the model, the price or the file differs from what was judged,
    // the call must not go on.
    context.holdTo(plan.permission());
    // made() calls apiKey without looking, so this has to come first.
    if (!context.apiKey)
        return ToolOutput::refused("Making music isn't available here.", "Not available");
    // The request is copied into `make`, which then doesn't depend on the local plan. As the price
    // is fixed, a cost that comes back with the result is ignored.
    return AudioTools::made(
        {.model = plan.request.model,
            .kind = "music",
            .cost = plan.price(),
            .file = plan.file,
            .make = [request = plan.request](const QString &key, const auto &onRetry) { return GoogleMusic::make(request, key, onRetry); },
            .isFixedPrice = true},
        "Making the music: this can take a few minutes", context);
}
