#include "MediaTools/GenerateSpeechTool.h"

#include "MediaTools/AudioTools.h"
#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Providers/Media/GoogleSpeech.h"
#include "Records/Spending.h"

#include <cmath>

static QString voiceList()
{
    QStringList voices;
    for (const auto &[name, quality] : GoogleSpeech::voices().asKeyValueRange())
        voices.append(name + " (" + quality + ')');
    return voices.join(", ");
}

const ToolDefinition &GenerateSpeechTool::definition() const
{
    static const ToolDefinition definition{.name = "generate_speech",
        .description =
            "Have a voice say text, exactly as written, and save it as a WAV file in this session's folder. Give one `voice` and the "
            "`text`, or, for a conversation between two people, `lines` (each with its `speaker`) and `voices` (each speaker's voice). "
            "`style` says how it's said (\"calm and unhurried\", \"excited, a little out of breath\"). In the text, capitals stress a "
            "word, and tags in angle brackets act (<short pause>, <long pause>, <laugh>, <sigh>, <breath>). Write numbers, dates and "
            "abbreviations as they're said. Keep one call to a paragraph or two (about a minute): shorter pieces come out better and cost "
            "less to do again. It costs about a cent and a half a minute, and the user is asked first. Voices: " +
            voiceList() + ". You're told how long it came out and the words a listening model heard in it.",
        .inputSchema = R"json({"type": "object", "properties": {
"file": {"type": "string", "description": "Where to save it, in this session's folder or a creation's, e.g. segments/01.wav"},
"text": {"type": "string", "description": "What's said, when one voice speaks"},
"voice": {"type": "string", "description": "The voice that says it, e.g. Charon"},
"style": {"type": "string", "description": "How it's said, in a few words"},
"lines": {"type": "array", "description": "For two speakers: what's said, in order", "items": {"type": "object", "properties": {"speaker": {"type": "string"}, "text": {"type": "string"}, "style": {"type": "string"}}, "required": ["speaker", "text"]}},
"voices": {"type": "object", "description": "For two speakers: each speaker's voice, e.g. {\"Ana\": \"Kore\", \"Ben\": \"Puck\"}", "additionalProperties": {"type": "string"}},
"use": {"type": "string", "enum": ["expressive", "plain"], "description": "expressive (default) follows direction; plain reads evenly and costs a third less"}
}, "required": ["file"]})json",
        .strict = false};
    return definition;
}

QString GenerateSpeechTool::summary(const ToolInput &input) const
{
    QStringList parts = input.written({"file", "voice"});
    if (const auto voices = JsonObject::table(JsonObject::object(input.fields(), "voices"));
        voices && !voices->isEmpty() && !JsonObject::text(input.fields(), "voice")) {
        QStringList names = voices->values();
        names.sort();
        parts.append(names.join(" and "));
    }
    return parts.join(" · ");
}

static Failure noVoice(const QString &name)
{
    return Failure((name.isEmpty() ? "Say which voice speaks, in voice." : "There's no voice called " + name + '.') +
        " The voices: " + GoogleSpeech::voices().keys().join(", ") + '.');
}

static QString voiceNamed(const QString &name)
{
    if (const std::optional<QString> voice = GoogleSpeech::voice(name))
        return *voice;
    throw noVoice(name);
}

// What several speakers say, each with a voice.
static void addLines(const Json &lines, const ToolInput &input, SpeechRequest &request)
{
    const QMap<QString, QString> voices =
        JsonObject::table(JsonObject::object(input.fields(), "voices")).value_or(QMap<QString, QString>());
    if (voices.isEmpty() || voices.size() > 2)
        throw Failure("With lines, give voices: each speaker's voice, for one or two speakers ({\"Ana\": \"Kore\", \"Ben\": \"Puck\"}).");
    for (const auto &[speaker, voice] : voices.asKeyValueRange())
        request.voices[speaker] = voiceNamed(voice);
    for (const Json &line : lines) {
        const auto said = [&](const char *name) { return ToolInput::text(line, name); };
        if (!request.voices.contains(said("speaker")))
            throw Failure(
                "A line is said by “" + said("speaker") + "”, who has no voice in voices (" + request.voices.keys().join(", ") + ").");
        if (said("text").isEmpty())
            throw Failure("A line has no text.");
        request.lines.append({said("text"), said("speaker"), said("style")});
    }
}

static SpeechRequest requestOf(const ToolInput &input)
{
    constexpr qsizetype most = 450; // words
    static const SoundModel plain{
        "google", "gemini-3.8-flash-lite-tts", "Gemini 3.8 Flash-Lite TTS", "Plain reading, at two thirds of the price"},
        expressive{"google", "gemini-3.8-flash-tts", "Gemini 3.8 Flash TTS", "Speech with direction: narration, characters, two speakers"};
    SpeechRequest request{.model = JsonObject::text(input.fields(), "use") == "plain" ? plain : expressive};
    const Json &lines = JsonObject::list(input.fields(), "lines");
    if (!lines.empty() && std::ranges::all_of(lines, [](const Json &line) { return line.is_object(); })) {
        addLines(lines, input, request);
    } else if (const QString said = input.text("text"); !said.isEmpty()) {
        request.voice = voiceNamed(input.text("voice"));
        request.lines = {{said, {}, input.text("style")}};
    } else {
        throw Failure("Say what's spoken, in text (or in lines, for two speakers).");
    }
    if (const qsizetype words = request.words(); words > most)
        throw Failure("That's " + QString::number(words) +
            " words: keep one call under 450 (about three minutes), and split longer text into pieces.");
    return request;
}

namespace {

struct Plan {
    SpeechRequest request;
    Destination file;

    PermissionRequest permission() const;
};

}

PermissionRequest Plan::permission() const
{
    const QString amount = Spending::amount(GoogleSpeech::estimate(request)), &id = request.model.id;
    const qsizetype words = request.words();
    QStringList voices, said;
    for (const auto &[speaker, voice] : request.voices.asKeyValueRange())
        voices.append(speaker + " as " + voice);
    for (const SpeechRequest::Line &line : request.lines)
        said.append((line.speaker.isEmpty() ? "" : line.speaker + ": ") + line.text);
    return file.with({.tool = "Speech",
        .subject = id,
        .actions = {{{id}}},
        .question = "Have this spoken? It costs " + amount + '.',
        .preview = "→ " + PathPattern::abbreviated(file.path) + '\n' +
            QString("%1 · %2 words, about %3 seconds · ").arg(request.model.name).arg(words).arg(std::lround(words / 2.5)) + amount +
            "\nVoice: " + (voices.isEmpty() ? request.voice : voices.join(", ")) + "\n\n" + said.join('\n')});
}

static Plan planOf(const ToolInput &input, const ToolContext &context)
{
    const SpeechRequest request = requestOf(input.checked());
    return {request, AudioTools::destination(input.text("file"), "wav", context)};
}

std::optional<PermissionRequest> GenerateSpeechTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    return planOf(input, context).permission();
}

ToolOutput GenerateSpeechTool::run(const ToolInput &input, const ToolContext &context) const
{
    const Plan plan = planOf(input, context);
    context.holdTo(plan.permission());
    if (!context.apiKey)
        return ToolOutput::refused("Making speech isn't available here.", "Not available");
    return AudioTools::made({.model = plan.request.model,
                                .kind = "speech",
                                .cost = GoogleSpeech::estimate(plan.request),
                                .file = plan.file,
                                .make = [request = plan.request](const QString &key,
                                            const auto &onRetry) { return GoogleSpeech::speak(request, key, onRetry); }},
        "Speaking " + QString::number(plan.request.words()) + " words", context);
}
