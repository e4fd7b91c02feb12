#include "Creations/Kinds/Audio/Audio.h"

#include "Creations/Kinds/Shared/HeardWords.h"
#include "Creations/Kinds/Shared/ScriptChecks.h"
#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Formats/Media/AudioClip.h"
#include "Formats/Words.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Providers/Media/GoogleSpeech.h"

#include <QFileInfo>

using SharedChecks::text, SharedChecks::items;

static const QStringList musicEndings{"mp3", "wav"};

namespace {

struct Line {
    QString speaker, words; // without what says how they are spoken
};

struct Segment {
    QString name, file, words;
    double pause; // behind it, in seconds
};

}

QStringList Audio::audio(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first();
    return scriptProblems(StageChecks::object(file, creation.folder), file);
}

QStringList Audio::recorded(const StageCheck &check, const Creation &creation)
{
    return recordingProblems(StageChecks::object(check.paths[0], creation.folder), check.paths[1],
        check.paths.size() > 2 ? std::optional(check.paths[2]) : std::nullopt, creation.folder);
}

static QList<Line> linesOf(const Json &segment)
{
    const Json *lines = JsonObject::member(segment, "lines");
    const bool isTalk = lines && lines->is_array() && std::ranges::all_of(*lines, [](const Json &line) { return line.is_object(); });
    QList<Line> all;
    for (const Json &line : isTalk ? items(segment, "lines") : QList<Json>{segment})
        all.append({text(line, "speaker"), SpeechRequest::spoken(text(line, "text"))});
    return all;
}

static QString wordsOf(const Json &segment)
{
    QStringList words;
    for (const Line &line : linesOf(segment))
        words.append(line.words);
    return words.join(' ');
}

static QStringList voiceProblems(const Json &script, const QString &file, QSet<QString> &names)
{
    const QList<Json> voices = items(script, "voices");
    if (voices.isEmpty())
        return {
            file + " needs “voices”: a list of who speaks, each with a “name” and a “voice” (one of the speech tool's, such as Charon)."};
    QStringList problems;
    for (int number = 1; const Json &voice : voices) {
        const QString name = text(voice, "name"), place = name.isEmpty() ? QString("voice %1").arg(number) : name;
        if (name.isEmpty())
            problems.append(file + ": " + place + " needs a “name”: who it is (Narrator, Ana).");
        else if (names.contains(name.toLower()))
            problems.append(file + ": two voices are called " + name + '.');
        if (!name.isEmpty())
            names.insert(name.toLower());
        if (!GoogleSpeech::voice(text(voice, "voice")))
            problems.append(file + ": " + place + " needs a “voice”: one of " + GoogleSpeech::voices().keys().join(", ") + '.');
        ++number;
    }
    return problems;
}

static QStringList musicProblems(const Json &script, const QString &file, QSet<QString> &used)
{
    const Json *music = JsonObject::member(script, "music");
    if (!music || music->is_null())
        return {};
    if (!music->is_object())
        return {file + ": “music” is an object with “file”, “kind” and “prompt”; leave it out for a piece with no music."};
    QStringList problems = ScriptChecks::nameProblems(*music, "file", musicEndings, file + ": “music”", "music.mp3");
    ScriptChecks::isRepeated(text(*music, "file"), used);
    if (const QString kind = text(*music, "kind"); kind != "clip" && kind != "song")
        problems.append(file + ": “music” needs a “kind”: clip (thirty seconds, repeated under the voices) or song (a couple of minutes).");
    if (Words::written(text(*music, "prompt")).size() < 8)
        problems.append(file + ": “music” needs a “prompt”: the music in a sentence or two (its instruments, tempo and mood).");
    return problems;
}

static QStringList lineProblems(const Json &segment, const QString &place, const QSet<QString> &names)
{
    QStringList problems;
    QSet<QString> speakers;
    for (const Line &line : linesOf(segment)) {
        if (line.words.isEmpty())
            problems.append(place + " needs its words: “text”, or a “text” in each of its “lines”.");
        else if (line.speaker.isEmpty())
            problems.append(place + " needs a “speaker”: the name of one of the voices.");
        else if (!names.contains(line.speaker.toLower()))
            problems.append(place + " is said by " + line.speaker + ", who isn't in “voices”.");
        speakers.insert(line.speaker.toLower());
    }
    if (speakers.size() > 2)
        problems.append(
            place + " has " + QString::number(speakers.size()) + " people speaking; the speech model does two at most. Split it.");
    return problems;
}

static QStringList segmentProblems(const Json &script, const QString &file, const QSet<QString> &names, QSet<QString> &used)
{
    const QList<Json> segments = items(script, "segments");
    if (segments.isEmpty())
        return {file +
            " needs “segments”: what's said, in order, each with a “file”, and a “speaker” and “text” (or “lines” for two people "
            "talking)."};
    QStringList problems;
    for (int number = 1; const Json &segment : segments) {
        const QString place = file + ": segment " + QString::number(number++);
        problems += ScriptChecks::nameProblems(segment, "file", {"wav"}, place, "01.wav");
        if (const QString name = text(segment, "file"); ScriptChecks::isRepeated(name, used))
            problems.append(file + ": two files are called " + name + '.');
        if (segment.contains("lines") && segment.contains("text"))
            problems.append(place + " has both “text” and “lines”: one voice says “text”, two say “lines”.");
        problems += lineProblems(segment, place, names);
        if (const qsizetype count = Words::written(wordsOf(segment)).size(); count > 160)
            problems.append(place + " is " + QString::number(count) +
                " words; keep a segment under 160 words (about a minute), and split it where there's a breath.");
        if (const double pause = JsonObject::number(segment, "pause").value_or(segment.contains("pause") ? -1 : 0);
            !(pause >= 0 && pause <= 10))
            problems.append(place + "'s “pause” is the seconds of quiet after it: a number from 0 to 10.");
    }
    return problems;
}

QStringList Audio::scriptProblems(const Json &script, const QString &file)
{
    QStringList problems;
    if (text(script, "title").isEmpty())
        problems.append(file + " needs a “title”.");
    QSet<QString> names, used;
    problems += voiceProblems(script, file, names);
    problems += musicProblems(script, file, used);
    problems += segmentProblems(script, file, names, used);
    return StageChecks::limited(problems);
}

static QList<Segment> segmentsOf(const Json &script, const QString &place)
{
    QList<Segment> segments;
    for (const Json &segment : items(script, "segments"))
        if (const QString name = JsonObject::text(segment, "file").value_or(""); !StageChecks::fileNameProblem(name, {"wav"}))
            segments.append({name, place + '/' + name, wordsOf(segment), JsonObject::number(segment, "pause").value_or(0.5)});
    return segments;
}

static QString missingFrom(const QList<Segment> &segments)
{
    QStringList missing;
    for (const Segment &segment : segments)
        if (!QFileInfo::exists(segment.file))
            missing.append(segment.name);
    return missing.join(", ");
}

// The name of the music's file, when the piece has any.
static std::optional<QString> musicOf(const Json &script)
{
    const std::optional<QString> name = JsonObject::text(JsonObject::object(script, "music"), "file");
    return name && !StageChecks::fileNameProblem(*name, musicEndings) ? name : std::nullopt;
}

static std::optional<double> secondsOf(const QString &file)
{
    try {
        return AudioClip::seconds(file);
    } catch (const Failure &) {
        return {};
    }
}

static QString number(double value, int decimals = 1)
{
    return QString::number(value, 'f', decimals);
}

static QStringList soundProblems(const Segment &segment, double seconds, const QString &label)
{
    const qsizetype count = Words::written(segment.words).size();
    const QString words = " seconds long for " + QString::number(count) + " words: ";
    QStringList problems;
    if (seconds < count / 6.0)
        problems.append(label + " is " + number(seconds) + words + "it was cut short. Make it again.");
    else if (seconds > count / 0.9 + 6)
        problems.append(label + " is " + number(seconds, 0) + words + "something other than the words is in it. Make it again.");
    if (const std::optional<QString> heard = HeardWords::in(segment.file); heard && HeardWords::share(segment.words, *heard) < 0.8)
        problems.append(label + ": its words aren't what's heard in it (" + HeardWords::quoted(*heard) +
            "). Make it again, or change the script to what's said.");
    return problems;
}

QStringList Audio::recordingProblems(const Json &script, const QString &place, const std::optional<QString> &mix, const QString &folder)
{
    const QList<Segment> segments = segmentsOf(script, folder + '/' + place);
    QStringList problems;
    if (const QString missing = missingFrom(segments); !missing.isEmpty())
        problems.append("These segments aren't spoken yet (in " + place + "/): " + missing + '.');
    double expected = 0;
    for (const Segment &segment : segments) {
        if (!QFileInfo::exists(segment.file))
            continue;
        const QString label = place + '/' + segment.name;
        if (const std::optional<double> seconds = secondsOf(segment.file)) {
            problems += soundProblems(segment, *seconds, label);
            expected += *seconds + segment.pause;
        } else {
            problems.append(label + " can't be read as sound. Make it again.");
        }
    }
    const std::optional<QString> music = musicOf(script);
    if (music && !QFileInfo::exists(folder + '/' + place + '/' + *music))
        problems.append("The music isn't made yet: " + place + '/' + *music + '.');
    else if (music && secondsOf(folder + '/' + place + '/' + *music).value_or(0) < 5)
        problems.append(place + '/' + *music + " can't be read as music. Make it again.");
    if (!mix || !problems.isEmpty() || segments.isEmpty())
        return StageChecks::limited(problems);

    expected += (music ? 6.5 : 0) - segments.last().pause; // the music begins before the voices, and ends after them
    const std::optional<double> seconds = secondsOf(folder + '/' + *mix);
    if (!seconds)
        return {*mix + " isn't there, or isn't sound that can be read."};
    if (std::abs(*seconds - expected) > 1 + 0.05 * segments.size())
        return {*mix + " is " + number(*seconds) + " seconds long, and its parts come to " + number(expected) + '.'};
    return {};
}

QString Audio::transcript(const Json &script)
{
    const bool isTalk = items(script, "voices").size() > 1;
    QString transcript = "# " + (JsonObject::text(script, "title") ? text(script, "title") : "Transcript") + '\n';
    for (const Json &segment : items(script, "segments"))
        for (const Line &line : linesOf(segment))
            if (!line.words.isEmpty())
                transcript += '\n' + (isTalk && !line.speaker.isEmpty() ? "**" + line.speaker + ":** " : "") + line.words + '\n';
    return transcript;
}

void Audio::mix(const StageStep &step, const Creation &creation)
{
    const QString &file = step.words[0], place = creation.folder + '/' + step.words[1];
    const Json script = StageChecks::object(file, creation.folder);
    const QList<Segment> segments = segmentsOf(script, place);
    if (segments.isEmpty())
        throw Failure(file + " has no segments with a “file”.");
    if (const QString missing = missingFrom(segments); !missing.isEmpty())
        throw Failure("these segments aren't spoken yet: " + missing + '.');
    QList<AudioClip::Recording> voices;
    for (const Segment &segment : segments)
        voices.append({segment.file, segment.pause});
    std::optional<QString> music = musicOf(script);
    if (music)
        music = place + '/' + *music;
    try {
        AudioClip::mix(voices, music && QFileInfo::exists(*music) ? music : std::nullopt, creation.folder + '/' + step.words[2]);
        Files::write(creation.folder + "/TRANSCRIPT.md", transcript(script).toUtf8());
    } catch (const Failure &failure) {
        throw Failure("the recording couldn't be mixed: " + failure.message());
    }
}
