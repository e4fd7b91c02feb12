#include "Formats/Media/VideoClip.h"

#include "Formats/Media/ImageMarkup.h"
#include "Formats/Media/MediaFile.h"
#include "Formats/Media/SoundReader.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Programs/Programs.h"

#include <QFileInfo>
#include <algorithm>
#include <cmath>

using namespace std::chrono_literals;
using VideoClip::Writer, VideoClip::Loudness;

static QSize even(QSize size)
{
    return {size.width() / 2 * 2, size.height() / 2 * 2};
}

static const QString &withFolder(const QString &file)
{
    Files::makeFolder(QFileInfo(file).path());
    return file;
}

Writer::Writer(const QString &file, QSize size, int perSecond) :
    size_(even(size)), perSecond_(perSecond),
    encoder_(withFolder(file),
        {"-f", "rawvideo", "-pixel_format", "bgra", "-video_size", QString("%1x%2").arg(size_.width()).arg(size_.height()), "-framerate",
            QString::number(perSecond)},
        // The colours that players take a film for which says nothing else.
        {"-vf", "scale=out_color_matrix=bt709:out_range=tv,format=yuv420p", "-colorspace", "bt709", "-color_primaries", "bt709",
            "-color_trc", "bt709", "-color_range", "tv", "-c:v", "libx264", "-crf", "18", "-f", "mp4"},
        "The film couldn't be written")
{
}

void Writer::add(const QImage &picture)
{
    const QImage frame = picture.scaled(size_, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(QImage::Format_RGB32);
    if (frame.isNull())
        throw Failure("The film couldn't take a frame.");
    encoder_.write(QByteArray(reinterpret_cast<const char *>(frame.constBits()), frame.sizeInBytes()));
    ++frames_;
}

double Writer::finish()
{
    encoder_.finish();
    return double(frames_) / perSecond_;
}

static MediaFile::Facts filmFacts(const QString &file)
{
    const MediaFile::Facts facts = MediaFile::facts(file);
    if (!facts.picture)
        throw Failure(QFileInfo(file).fileName() + " has no video in it.");
    return facts;
}

VideoClip::Details VideoClip::details(const QString &file)
{
    const MediaFile::Facts facts = filmFacts(file);
    return {.width = facts.picture->width(), .height = facts.picture->height(), .hasSound = facts.hasSound, .seconds = facts.seconds};
}

// The first picture from that time on, or the last. Null when there is none.
static QImage frame(const QString &file, QSize size, double from, bool last)
{
    const qsizetype bytes = qsizetype(size.width()) * size.height() * 4;
    QByteArray frames;
    const auto take = [&](ChildProgram::Stream stream, QByteArrayView piece) {
        if (stream != ChildProgram::Stream::Output)
            return;
        frames.append(piece);
        if (frames.size() > 4 * bytes)
            frames = frames.last(bytes);
    };
    ChildProgram program({.program = "ffmpeg",
        .arguments = QStringList{"-loglevel", "quiet", "-nostdin", "-ss", QString::number(from, 'f', 3)} + MediaFile::input(file) +
            (last ? QStringList() : QStringList{"-frames:v", "1"}) +
            QStringList{"-map", "0:V:0", "-vf", QString("scale=%1:%2").arg(size.width()).arg(size.height()), "-pix_fmt", "bgra", "-f",
                "rawvideo", "pipe:1"}});
    program.follow(take, BootClock::now() + 60s);
    if (frames.size() < bytes)
        return {};
    const QByteArray shown = frames.last(bytes);
    return QImage(reinterpret_cast<const uchar *>(shown.constData()), size.width(), size.height(), QImage::Format_RGB32).copy();
}

// The sound of some films goes on after the last picture.
static QImage frameAt(const QString &file, const MediaFile::Facts &facts, QSize size, double time)
{
    QImage picture = time < facts.pictureSeconds ? frame(file, size, time, false) : QImage();
    for (const double from : {std::min(time, facts.pictureSeconds) - 2, 0.0})
        if (picture.isNull())
            picture = frame(file, size, std::max(from, 0.0), true);
    return picture;
}

QList<VideoClip::Still> VideoClip::stills(const QString &file, int count, int edge)
{
    const MediaFile::Facts facts = filmFacts(file);
    const QString name = QFileInfo(file).fileName();
    if (!(facts.seconds > 0))
        throw Failure(name + " has no length.");
    QSize size = *facts.picture;
    if (std::max(size.width(), size.height()) > edge)
        size = size.scaled(edge, edge, Qt::KeepAspectRatio).expandedTo({1, 1});
    QList<Still> stills;
    for (int at = 0; at < std::max(count, 1); ++at) {
        const double time = facts.seconds * (count == 1 ? 0.5 : 0.04 + (count > 1 ? at * 0.92 / (count - 1) : 0));
        if (const std::optional<QByteArray> picture = ImageMarkup::preview(frameAt(file, facts, size, time), edge))
            stills.append({time, *picture});
    }
    if (stills.isEmpty())
        throw Failure("No picture could be taken from " + name + '.');
    return stills;
}

static double decibels(double amplitude)
{
    return amplitude > 0 ? std::max(20 * std::log10(amplitude), -120.0) : -120;
}

VideoClip::Heard VideoClip::heard(SoundReader &sound, const std::function<void(const QList<float> &)> &also)
{
    double squares = 0;
    float peak = 0;
    qint64 count = 0;
    for (QList<float> samples; !(samples = sound.read(16384)).isEmpty(); count += samples.size()) {
        for (const float sample : std::as_const(samples)) {
            squares += double(sample) * sample;
            peak = std::max(peak, std::abs(sample));
        }
        if (also)
            also(samples);
    }
    if (count == 0)
        return {};
    return {Loudness{decibels(std::sqrt(squares / count)), decibels(peak)}, double(count) / sound.channels() / sound.rate()};
}

VideoClip::Heard VideoClip::heard(const QString &file)
{
    SoundReader sound(file);
    return heard(sound);
}

QList<double> VideoClip::evening(const QList<std::optional<Loudness>> &recordings)
{
    const auto isAudible = [](const std::optional<Loudness> &recording) { return recording && recording->level > -50; };
    QList<double> levels;
    for (const std::optional<Loudness> &recording : recordings)
        if (isAudible(recording))
            levels.append(recording->level);
    if (levels.size() < 2)
        return QList<double>(recordings.size(), 0);
    std::ranges::sort(levels);
    const double target = (levels[(levels.size() - 1) / 2] + levels[levels.size() / 2]) / 2;

    QList<double> gains;
    for (const std::optional<Loudness> &recording : recordings) {
        if (!isAudible(recording)) {
            gains.append(0);
            continue;
        }
        // Whatever is raised keeps 1 dB below full scale.
        const double wanted = std::clamp(target - recording->level, -12.0, 12.0), headroom = std::max(-1 - recording->peak, 0.0);
        gains.append(std::min(wanted, headroom));
    }
    return gains;
}
