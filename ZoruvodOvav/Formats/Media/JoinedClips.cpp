#include "Formats/Media/JoinedClips.h"

#include "Formats/Media/MediaFile.h"
#include "Formats/Media/SoundReader.h"
#include "Formats/Media/VideoClip.h"
#include "Platform/Failure.h"
#include "Platform/Programs/Programs.h"
#include "Platform/Text.h"
#include "Platform/UnfinishedFile.h"

#include <QFileInfo>

using namespace std::chrono_literals;

namespace {

struct Clip {
    QStringList input;
    QSize size;
    double seconds = 0; // of its pictures: sound that goes on is cut
    int channels = 0; // none without sound
    std::optional<VideoClip::Loudness> loudness{};
};

}

static Clip read(const QString &file)
{
    const MediaFile::Facts facts = MediaFile::facts(file);
    if (!facts.picture)
        throw Failure(QFileInfo(file).fileName() + " has no video in it.");
    Clip clip{MediaFile::input(file), *facts.picture, facts.pictureSeconds};
    if (facts.hasSound) {
        try {
            SoundReader sound(file);
            clip.channels = sound.channels();
            clip.loudness = VideoClip::heard(sound).loudness;
        } catch (const SoundReader::NoSound &) {
            clip.channels = 0; // it is there in name only
        }
    }
    return clip;
}

// Pictures a second, as a fraction: "24000/1001".
static QString rateOf(const Clip &clip)
{
    const ProgramResult result = Programs::run({.program = "ffprobe",
                                                   .arguments = QStringList{"-loglevel", "error", "-select_streams", "V:0", "-show_entries",
                                                                    "stream=avg_frame_rate", "-of", "default=nokey=1:noprint_wrappers=1"} +
                                                       clip.input},
        {.time = 10s});
    const QString rate = QString::fromUtf8(result.output).trimmed();
    const double number = rate.section('/', 0, 0).toDouble() / rate.section('/', 1, 1).toDouble();
    return number >= 1 && number <= 120 ? rate : "24";
}

// What becomes of one clip, as filters that end in [v3] and [a3] for the fourth.
static QString filters(const Clip &clip, int number, QSize size, const QString &rate, double gain, bool hasSound)
{
    const QString length = QString::number(clip.seconds, 'f', 3);
    QString filters =
        QString("[%1:V:0]setpts=PTS-STARTPTS,scale=%2:%3:force_original_aspect_ratio=decrease:out_color_matrix=bt709:out_range=tv,"
                "pad=%2:%3:(ow-iw)/2:(oh-ih)/2,setsar=1,fps=%4,format=yuv420p[v%1];")
            .arg(number)
            .arg(size.width())
            .arg(size.height())
            .arg(rate);
    if (!hasSound)
        return filters;
    if (clip.channels == 0)
        return filters + QString("anullsrc=r=48000:cl=stereo:d=%1[a%2];").arg(length).arg(number);
    // One channel alone would become quieter when it is put on two.
    return filters +
        QString("[%1:a:0]%2aformat=sample_fmts=fltp:sample_rates=48000:channel_layouts=stereo,volume=%3dB,apad,atrim=0:%4,"
                "asetpts=PTS-STARTPTS[a%1];")
            .arg(number)
            .arg(clip.channels == 1 ? "pan=stereo|c0=c0|c1=c0," : "")
            .arg(gain, 0, 'f', 2)
            .arg(length);
}

double VideoClip::join(const QStringList &files, const QString &film)
{
    if (files.isEmpty())
        throw Failure("There are no clips to join.");
    QList<Clip> clips;
    QList<std::optional<Loudness>> loudness;
    bool hasSound = false;
    double seconds = 0;
    QStringList arguments{"-loglevel", "error", "-nostdin"};
    for (const QString &file : files) {
        const Clip clip = read(file);
        clips.append(clip);
        loudness.append(clip.loudness);
        hasSound = hasSound || clip.channels > 0;
        seconds += clip.seconds;
        arguments += QStringList{"-threads", "1"} + clip.input; // only one of them is read at a time
    }
    const QSize first = clips.first().size, size(first.width() / 2 * 2, first.height() / 2 * 2);
    const QString rate = rateOf(clips.first());
    const QList<double> gains = evening(loudness);
    QString all, order;
    for (int number = 0; number < clips.size(); ++number) {
        all += filters(clips[number], number, size, rate, gains[number], hasSound);
        order += QString("[v%1]").arg(number) + (hasSound ? QString("[a%1]").arg(number) : "");
    }
    all += order + QString("concat=n=%1:v=1:a=%2[v]").arg(clips.size()).arg(int(hasSound)) + (hasSound ? "[a]" : "");

    UnfinishedFile unfinished(film);
    arguments += {"-filter_complex", all, "-map", "[v]"};
    if (hasSound)
        arguments += {"-map", "[a]", "-c:a", "aac", "-b:a", "192k"};
    arguments += {"-c:v", "libx264", "-crf", "18", "-colorspace", "bt709", "-color_primaries", "bt709", "-color_trc", "bt709",
        "-color_range", "tv", "-movflags", "+faststart", "-f", "mp4", "-y", "file:" + unfinished.path()};
    if (const ProgramResult result = Programs::run({.program = "ffmpeg", .arguments = arguments}); !result.succeeded())
        throw Failure("The film couldn't be written: " + Text::last(QString::fromUtf8(result.errors).trimmed(), 400));
    unfinished.finish();
    return seconds;
}
