#include "Formats/Media/SoundReader.h"

#include "Formats/Media/MediaFile.h"
#include "Platform/Failure.h"

#include <QFileInfo>
#include <QtEndian>

using namespace std::chrono_literals;

// A form whose short beginning tells the rate and the channels, with the samples behind it.
static ProgramCommand decoder(const QString &file, SoundReader::Form form)
{
    QStringList arguments = QStringList{"-loglevel", "quiet", "-nostdin"} + MediaFile::input(file) + QStringList{"-map", "0:a:0"};
    if (form == SoundReader::Form::ForMixing)
        arguments += {"-af", "aformat=channel_layouts=mono|stereo:sample_rates=" + QString::number(SoundReader::mixingRate)};
    return {.program = "ffmpeg", .arguments = arguments + QStringList{"-c:a", "pcm_f32be", "-f", "au", "pipe:1"}};
}

SoundReader::SoundReader(const QString &file, Form form) : decoder_(decoder(file, form))
{
    const auto number = [&](int at) { return qFromBigEndian<quint32>(gathered_.constData() + at); };
    constexpr int shortest = 24;
    if (gather(shortest) < shortest || gather(number(4)) < number(4) || number(20) == 0)
        throw Failure(QFileInfo(file).fileName() + " has no sound in it.");
    rate_ = int(number(16));
    channels_ = int(number(20));
    gathered_.remove(0, number(4));
}

// How much there is, which is less only at the end. The decoder waits with what nobody has asked for.
qsizetype SoundReader::gather(qsizetype bytes)
{
    const auto take = [this](ChildProgram::Stream stream, QByteArrayView piece) {
        if (stream == ChildProgram::Stream::Output)
            gathered_.append(piece);
    };
    const auto limit = BootClock::now() + 20s; // a damaged file may keep it busy for ever
    while (gathered_.size() < bytes && !isOver_)
        isOver_ = decoder_.follow(take, BootClock::now() + 1ms) || BootClock::now() > limit;
    return gathered_.size();
}

QList<float> SoundReader::read(qsizetype moments)
{
    const qsizetype one = channels_ * qsizetype(sizeof(float)), there = std::min(moments, gather(moments * one) / one);
    QList<float> samples(there * channels_);
    qFromBigEndian<float>(gathered_.constData(), samples.size(), samples.data());
    gathered_.remove(0, there * one);
    return samples;
}
