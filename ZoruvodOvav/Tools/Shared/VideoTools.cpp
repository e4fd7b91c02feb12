#include "Tools/Shared/VideoTools.h"

#include "Formats/Media/VideoClip.h"
#include "Platform/Files.h"
#include "Providers/Media/XAISpeech.h"
#include "Records/Creation.h"

#include <QDateTime>
#include <QFileInfo>

// By its last ending alone.
static QString transcriptOf(const QFileInfo &file)
{
    return file.path() + '/' + file.completeBaseName() + ".heard.txt";
}

static bool isInCreation(const QFileInfo &file)
{
    const QString folder = file.path();
    return Creations::read(folder) || Creations::read(QFileInfo(folder).path());
}

std::optional<QString> VideoTools::heard(const QString &file, const ToolContext &context)
{
    const QFileInfo info(file), kept(transcriptOf(info));
    if (kept.exists() && kept.lastModified() >= info.lastModified())
        if (const std::optional<QString> words = Files::textIfReadable(kept.filePath()))
            return words->trimmed();
    if (!context.apiKey)
        return {};
    try {
        const QString key = context.apiKey({.provider = "xai", .id = "grok-voice-transcribe-2.0", .name = "Grok Voice Transcribe 2.0"});
        const QString words = XAISpeech::transcribe(file, key);
        if (isInCreation(info)) {
            try {
                Files::write(kept.filePath(), words.toUtf8() + '\n');
            } catch (const Failure &) {
                // It is listened to again.
            }
        }
        return words;
    } catch (const Failure &) {
        return {};
    }
}

static QString seconds(double seconds)
{
    return QString::number(seconds, 'f', 1);
}

static QString wordsIn(const QString &file, const ToolContext &context)
{
    const std::optional<QString> words = VideoTools::heard(file, context);
    if (!words)
        return {};
    if (words->isEmpty())
        return " No one was heard speaking in it.";
    return " A model that listened to it heard these words: “" + *words +
        "”. Check them against the lines that were to be said; it hears words, not music or other sound, and can mishear a name.";
}

ToolOutput VideoTools::shown(const QString &file, const ToolContext &context, const QString &saying, int count)
{
    const QString path = PathPattern::abbreviated(file);
    VideoClip::Details details;
    QList<VideoClip::Still> stills;
    try {
        details = VideoClip::details(file);
        stills = VideoClip::stills(file, count, 1024);
    } catch (const Failure &) {
        return {.text = saying + " It couldn't be read as a video, so no stills are shown.",
            .summary = path + " · not readable",
            .succeeded = !saying.isEmpty()};
    }
    const QString facts = QString("%1 seconds · %2×%3 · %4")
                              .arg(seconds(details.seconds))
                              .arg(details.width)
                              .arg(details.height)
                              .arg(details.hasSound ? "with sound" : "silent");
    QStringList times;
    QList<Attachment> pictures;
    for (const VideoClip::Still &still : std::as_const(stills)) {
        times.append(seconds(still.seconds) + 's');
        pictures.append({path, Attachment::Kind::Image, "image/jpeg", still.picture});
    }
    return {.text = saying + (saying.isEmpty() ? "" : " ") + path + ": " + facts + ". Stills from it are shown here, taken at " +
            times.join(", ") +
            ". You can't hear it or see it move: check that the stills show what was asked, from start to end, and say what you couldn't "
            "check." +
            (details.hasSound ? wordsIn(file, context) : QString()),
        .summary = path + " · " + facts,
        .pictures = pictures};
}
