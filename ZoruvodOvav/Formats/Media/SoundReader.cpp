#include "Formats/Media/SoundReader.h"

#include "Formats/Media/MediaFile.h"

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

SoundReader::SoundReader(const QString &file, Form form) : file_(file), decoder_(decoder(file, form))
{
    const auto number = [&](int at) { return qFromBigEndian<quint32>(gathered_.constData() + at); };
    constexpr int shortest = 24;
    if (gather(shortest) < shortest || gather(number(4)) < number(4) || number(20) == 0)
        throw NoSound(QFileInfo(file).fileName() + " has no sound in it.");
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
    using Clock = std::chrono::steady_clock; // stands still while the computer sleeps, as the decoder does
    auto last = Clock::now();
    while (gathered_.size() < bytes && !isOver_) {
        const qsizetype before = gathered_.size();
        isOver_ = decoder_.follow(take, BootClock::now() + 1ms);
        if (gathered_.size() > before)
            last = Clock::now();
        else if (!isOver_ && Clock::now() - last > patience)
            throw Failure(QFileInfo(file_).fileName() + " couldn't be read to its end.");
    }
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
