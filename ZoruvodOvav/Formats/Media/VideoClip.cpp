#include "Formats/Media/VideoClip.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

#include <QFileInfo>

using VideoClip::Writer;

static QSize even(QSize size)
{
    return {size.width() / 2 * 2, size.height() / 2 * 2};
}

static ProgramCommand encoder(const QString &file, QSize size, int perSecond)
{
    Files::makeFolder(QFileInfo(file).path());
    return {.program = "ffmpeg",
        .arguments = {"-loglevel", "error", "-f", "rawvideo", "-pixel_format", "bgra", "-video_size",
            QString("%1x%2").arg(size.width()).arg(size.height()), "-framerate", QString::number(perSecond), "-i", "pipe:0",
            // The colours that players take a film for which says nothing else.
            "-vf", "scale=out_color_matrix=bt709:out_range=tv,format=yuv420p", "-colorspace", "bt709", "-color_primaries", "bt709",
            "-color_trc", "bt709", "-color_range", "tv", "-c:v", "libx264", "-crf", "18", "-movflags", "+faststart", "-f", "mp4", "-y",
            "file:" + file}};
}

Writer::Writer(const QString &file, QSize size, int perSecond) :
    size_(even(size)), perSecond_(perSecond), encoder_(encoder(file, size_, perSecond), ChildProgram::Input::Kept)
{
}

void Writer::fail()
{
    throw Failure("The film couldn't be written: " + Text::last(QString::fromUtf8(errors_).trimmed(), 400));
}

void Writer::add(const QImage &picture)
{
    const QImage frame = picture.scaled(size_, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(QImage::Format_RGB32);
    if (frame.isNull())
        throw Failure("The film couldn't take a frame.");
    encoder_.write(QByteArray(reinterpret_cast<const char *>(frame.constBits()), frame.sizeInBytes()));
    if (!encoder_.feed(take_))
        fail();
    ++frames_;
}

double Writer::finish()
{
    encoder_.endInput();
    encoder_.follow(take_);
    if (const ProgramEnd end = encoder_.end(); end.bySignal || end.number != 0)
        fail();
    return double(frames_) / perSecond_;
}
