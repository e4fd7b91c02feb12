/*
 * Settles where a sound may be saved, buys it through PaidWork and puts what the file holds into
 * words. A tool first gets its Destination, then hands a Job to made(), which orders the sound and
 * has the saved file described for the answer. The steps of the order share one record of the
 * result and its cost, because they are separate closures that each need it.
 */
#include "MediaTools/AudioTools.h"

#include "Formats/Media/VideoClip.h"
#include "Platform/Failure.h"
#include "Platform/KeepTrying.h"
#include "Platform/Text.h"
#include "Records/Spending.h"
#include "Records/Workspace.h"
#include "Tools/Shared/ImageTools.h"
#include "Tools/Shared/VideoTools.h"

#include <QFileInfo>
#include <cmath>

// `ending` is given in lower case and without a dot. "Theme.MP3" stays as it is, while "theme.wav"
// and "theme" both become "theme.mp3".
Destination AudioTools::destination(const QString &named, const QString &ending, const ToolContext &context)
{
    if (named.isEmpty())
        throw Failure("Say where to save it, in file (in this session's folder).");
    const QFileInfo asked(PathPattern::resolved(named, context.folder));
    const QString path =
        asked.suffix().toLower() == ending ? asked.filePath() : asked.path() + '/' + asked.completeBaseName() + '.' + ending;
    if (!ImageTools::isInFolders(path, context))
        throw Failure("Sound is saved in this session's folder (" + PathPattern::abbreviated(context.folder) +
            ") or its creations': give a path inside one.");
    // Both the final path and the name as given are passed on, since a changed ending narrows what
    // may be replaced there.
    return Destination::at(path, named, context);
}

static QString lengthOf(double seconds)
{
    // 12.34 gives "12.3 seconds". From 90 on the fraction is cut: 125.7 gives "2 min 5 s".
    if (seconds < 90)
        return QString::number(seconds, 'f', 1) + " seconds";
    const qint64 whole = qint64(seconds);
    return QString("%1 min %2 s").arg(whole / 60).arg(whole % 60);
}

std::optional<AudioTools::Description> AudioTools::described(const QString &file, const ToolContext &context)
{
    VideoClip::Heard heard;
    try {
        heard = VideoClip::heard(file);
    } catch (const Failure &) {
        // A sound that can't be read gives nothing instead of a failure, so saved() can still name
        // the file, which is already paid for.
        return {};
    }
    const QString length = lengthOf(heard.seconds);
    QString text = "It's " + length + " long";
    if (const std::optional<VideoClip::Loudness> &loudness = heard.loudness) {
        const auto decibels = [](double value) { return QString::number(std::lround(value)); };
        // A level of -62 counts as silent; -18.4 with a peak of -3.2 reads "at -18 dB (peaks at
        // -3)".
        text += loudness->level < -50 ? QString(", and silent")
                                      : ", at " + decibels(loudness->level) + " dB (peaks at " + decibels(loudness->peak) + ')';
    }
    text += ". You can't hear it.";
    // No value means that nothing can be said about words. An empty text means that it was
    // listened to and none were found.
    if (const std::optional<QString> words = VideoTools::heard(file, context)) {
        if (words->isEmpty())
            text += " A model that listened to it heard no words.";
        else
            text += " A model that listened to it heard: “" + Text::first(*words, 4000) +
                "”. Check that against what was to be said; it hears words, not music or tone, and can mishear a name.";
    }
    return Description{text, length};
}

static ToolOutput saved(const QString &file, const SoundResult &sound, const QString &note, const ToolContext &context)
{
    const QString path = PathPattern::abbreviated(file);
    const std::optional<AudioTools::Description> description = AudioTools::described(file, context);
    return {.text = "Saved " + path + " (" + note + "). " + (description ? description->text : "It couldn't be read as sound.") +
            (SpeechRequest::spoken(sound.text).isEmpty() ? QString() : "\n\nWhat came with it:\n" + Text::first(sound.text, 3000)),
        .summary = path + " · " + (description ? description->length : "not readable")};
}

ToolOutput AudioTools::made(const Job &job, const QString &status, const ToolContext &context)
{
    // context.apiKey has to be set here, so callers check it first.
    const QString key = context.apiKey({.provider = job.model.provider, .id = job.model.id, .name = job.model.name});
    context.report({AgentEvent::Status{status}});
    struct Sound {
        SoundResult result;
        UsageEntry call;
    };
    // The closures below are copied into the order, and a retried count can outlast this call, so
    // they hold the record by shared pointer.
    const auto sound = std::make_shared<Sound>();
    sound->call = context.paidCall(job.kind, job.model.id, job.cost);
    PaidWork::Order order{.file = job.file.path, .replaces = job.file.replaced, .model = job.model.id, .cost = job.cost};
    order.make = [sound, key, make = job.make, isFixed = job.isFixedPrice](PaidWork &work) {
        sound->result = make(key, work.retries());
        // With 0.08 expected and 0.05 reported, 0.05 is counted; with nothing reported it stays
        // 0.08. A fixed price ignores the report.
        if (!isFixed)
            sound->call.cost = sound->result.cost.value_or(sound->call.cost);
        return PaidWork::Made{sound->result.data, sound->result.type};
    };
    // The folder is taken now and not when the count runs, so the entry goes to the workspace that
    // ordered.
    order.count = [sound, folder = Workspaces::current().folder] {
        const auto isCounted = [=] { return Spending::add(sound->call, folder + "/spending.json"); };
        // Trying ends once the entry is written or the workspace's folder is gone.
        if (!isCounted())
            keepTrying([=] { return !QFileInfo(folder).isDir() || isCounted(); });
    };
    try {
        const PaidWork::Result result = PaidWork::run(order, context);
        // A ToolOutput here is an answer in place of a file, and goes back unchanged.
        if (const auto *end = std::get_if<ToolOutput>(&result))
            return *end;
        const QString file = std::get<QString>(result);
        return PaidWork::answer(file,
            [&] { return saved(file, sound->result, "made with " + job.model.name + ", " + Spending::amount(sound->call.cost), context); });
    } catch (const SoundFailure &failure) {
        return ToolOutput::refused(failure.message(), failure.blocked() ? "Refused by the provider" : Text::first(failure.message(), 100));
    }
}
