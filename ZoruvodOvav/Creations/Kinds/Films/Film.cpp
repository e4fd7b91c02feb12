#include "Creations/Kinds/Films/Film.h"

#include "Creations/Kinds/Shared/HeardWords.h"
#include "Creations/Kinds/Shared/ScriptChecks.h"
#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Formats/Media/JoinedClips.h"
#include "Formats/Media/MediaFile.h"
#include "Formats/Words.h"
#include "Platform/Failure.h"
#include "Platform/Json.h"

#include <QFileInfo>

using SharedChecks::text, SharedChecks::items;

QStringList Film::film(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first();
    return scriptProblems(StageChecks::object(file, creation.folder), file);
}

QStringList Film::filmed(const StageCheck &check, const Creation &creation)
{
    return clipProblems(StageChecks::object(check.paths[0], creation.folder), check.paths[1],
        check.paths.size() > 2 ? std::optional(check.paths[2]) : std::nullopt, creation.folder);
}

static QStringList speechProblems(
    const Json &shot, qint64 seconds, const QString &file, const QString &name, const ScriptChecks::Cast &cast)
{
    QStringList problems;
    qsizetype words = 0;
    for (int number = 1; const Json &speech : items(shot, "speech")) {
        const QString place = file + ": " + name + ", speech " + QString::number(number++), who = text(speech, "who");
        words += Words::written(text(speech, "line")).size();
        if (text(speech, "line").isEmpty())
            problems.append(place + " needs its “line”: the words said.");
        if (who.isEmpty())
            problems.append(place + " needs “who”: the one speaking.");
        else if (!cast.voices.contains(who.toLower()))
            problems.append(file + ": " + who + " speaks in " + name + " but isn't in the cast.");
        else if (cast.voices[who.toLower()].isEmpty())
            problems.append(file + ": " + who + " speaks in " + name + ", so needs a “voice” in the cast list (the same in every shot).");
    }
    if (seconds >= 1 && words > 3 * seconds)
        problems.append(file + ": " + name + " has " + QString::number(words) + " words of speech for " + QString::number(seconds) +
            " seconds, which can't be said in the time. Cut the lines, or make it two shots.");
    return problems;
}

static QStringList shotProblems(
    const Json &shot, const QString &file, const QString &name, const ScriptChecks::Cast &cast, QSet<QString> &used)
{
    const QString place = file + ": " + name;
    QStringList problems = ScriptChecks::nameProblems(shot, "file", {"mp4"}, place, "01.mp4") +
        ScriptChecks::nameProblems(shot, "frame", ScriptChecks::pictures, place, "01.png");
    for (const char *key : {"file", "frame"})
        if (const QString made = text(shot, key); ScriptChecks::isRepeated(made, used))
            problems.append(file + ": two shots use the name " + made + '.');
    const qint64 seconds = JsonObject::integer(shot, "seconds").value_or(0);
    if (seconds < 1 || seconds > 15)
        problems.append(place + " needs “seconds”: a whole number from 1 to 15.");
    if (text(shot, "shot").isEmpty())
        problems.append(place + " needs a “shot”: what its first frame shows.");
    if (text(shot, "action").isEmpty())
        problems.append(place + " needs an “action”: what happens from that frame on, and what the camera does.");
    for (const QString &member : JsonObject::texts(shot, "cast").value_or(QStringList()))
        if (!cast.voices.contains(member.toLower()))
            problems.append(place + " shows " + member + ", who isn't in the cast. Add them to “cast”, or take them out of the shot's.");
    return problems + speechProblems(shot, seconds, file, name, cast);
}

QStringList Film::scriptProblems(const Json &script, const QString &file)
{
    QStringList problems;
    if (text(script, "title").isEmpty())
        problems.append(file + " needs a “title”.");
    const ScriptChecks::Cast cast = ScriptChecks::castOf(script, file, "juno.png");
    problems += cast.problems;
    const QList<Json> shots = items(script, "shots");
    if (shots.isEmpty())
        problems.append(
            file + " needs “shots”: a list of the film's shots, in order, each with “file”, “frame”, “seconds”, “shot” and “action”.");
    QSet<QString> used;
    for (int number = 1; const Json &shot : shots)
        problems += shotProblems(shot, file, "shot " + QString::number(number++), cast, used);
    return StageChecks::limited(problems);
}

namespace {

struct Clip {
    QString name; // in sentences
    QString file;
    qint64 seconds; // as the script says
    QStringList lines;
};

}

static QList<Clip> clipsOf(const Json &script, const QString &place, const QString &folder)
{
    QList<Clip> clips;
    for (const Json &shot : items(script, "shots")) {
        const QString file = JsonObject::text(shot, "file").value_or("");
        if (file.isEmpty() || file.contains('/') || !StageChecks::isInside(file))
            continue;
        Clip clip{place + '/' + file, folder + '/' + place + '/' + file, JsonObject::integer(shot, "seconds").value_or(0), {}};
        for (const Json &speech : items(shot, "speech"))
            if (const std::optional<QString> line = JsonObject::text(speech, "line"))
                clip.lines.append(*line);
        clips.append(clip);
    }
    return clips;
}

// Of its pictures: the film cuts sound that goes on.
static std::optional<double> secondsOf(const QString &file)
{
    try {
        const MediaFile::Facts facts = MediaFile::facts(file);
        return facts.picture ? std::optional(facts.pictureSeconds) : std::nullopt;
    } catch (const Failure &) {
        return {};
    }
}

static QString number(double seconds)
{
    return QString::number(seconds, 'f', 1);
}

static QStringList problemsOf(const Clip &clip, double seconds)
{
    QStringList problems;
    if (std::abs(seconds - clip.seconds) > 1)
        problems.append(clip.name + " is " + number(seconds) + " seconds long, and the script says " + QString::number(clip.seconds) +
            ". Change the script's “seconds” to what the clip is, or make the clip again at that length.");
    if (const std::optional<QString> heard = HeardWords::in(clip.file))
        for (const QString &line : clip.lines)
            if (HeardWords::share(line, *heard) < 0.6)
                problems.append(clip.name + ": the script's line “" + line + "” isn't what's heard in the clip (" +
                    HeardWords::quoted(*heard) +
                    "). Make the clip again with the line in its prompt, or change the script to what's said.");
    return problems;
}

QStringList Film::clipProblems(const Json &script, const QString &place, const std::optional<QString> &film, const QString &folder)
{
    const QList<Clip> clips = clipsOf(script, place, folder);
    if (clips.isEmpty())
        return {"The script has no shots with a “file”."};
    QStringList problems;
    double all = 0;
    for (const Clip &clip : clips) {
        if (!QFileInfo::exists(clip.file)) {
            problems.append(clip.name + " isn't there yet.");
        } else if (const std::optional<double> seconds = secondsOf(clip.file)) {
            problems += problemsOf(clip, *seconds);
            all += *seconds;
        } else {
            problems.append(clip.name + " isn't a video that can be read.");
        }
    }
    if (!film || !problems.isEmpty())
        return StageChecks::limited(problems);
    const std::optional<double> seconds = secondsOf(folder + '/' + *film);
    if (!seconds)
        return {*film + " isn't there, or isn't a video that can be read."};
    if (std::abs(*seconds - all) > 0.5 + 0.1 * clips.size())
        return {*film + " is " + number(*seconds) + " seconds long, and its clips come to " + number(all) + '.'};
    return {};
}

void Film::join(const StageStep &step, const Creation &creation)
{
    const QString &file = step.words[0];
    const QList<Clip> clips = clipsOf(StageChecks::object(file, creation.folder), step.words[1], creation.folder);
    if (clips.isEmpty())
        throw Failure(file + " has no shots with a “file”.");
    QStringList missing, files;
    for (const Clip &clip : clips) {
        files.append(clip.file);
        if (!QFileInfo::exists(clip.file))
            missing.append(clip.name);
    }
    if (!missing.isEmpty())
        throw Failure("these clips aren't there yet: " + missing.join(", ") + '.');
    try {
        VideoClip::join(files, creation.folder + '/' + step.words[2]);
    } catch (const Failure &failure) {
        throw Failure("the clips couldn't be joined: " + failure.message());
    }
}
