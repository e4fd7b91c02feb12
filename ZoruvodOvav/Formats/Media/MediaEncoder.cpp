#include "Formats/Media/MediaEncoder.h"

#include "Platform/Failure.h"
#include "Platform/Text.h"

static ProgramCommand encoder(const QString &file, const QStringList &source, const QStringList &form)
{
    return {.program = "ffmpeg",
        .arguments = QStringList{"-loglevel", "error"} + source + QStringList{"-i", "pipe:0"} + form +
            QStringList{"-movflags", "+faststart", "-y", "file:" + file}};
}

MediaEncoder::MediaEncoder(const QString &file, const QStringList &source, const QStringList &form, const QString &work) :
    work_(work), program_(encoder(file, source, form), ChildProgram::Input::Kept)
{
}

void MediaEncoder::fail()
{
    throw Failure(work_ + ": " + Text::last(QString::fromUtf8(errors_).trimmed(), 400));
}

void MediaEncoder::write(const QByteArray &bytes)
{
    program_.write(bytes);
    if (!program_.feed(take_))
        fail();
}

void MediaEncoder::finish()
{
    program_.endInput();
    program_.follow(take_);
    if (const ProgramEnd end = program_.end(); end.bySignal || end.number != 0)
        fail();
}
