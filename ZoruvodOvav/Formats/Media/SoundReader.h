#pragma once

#include "Platform/Programs/ChildProgram.h"

#include <QList>

// The first sound in a file, as samples that are read piece by piece: an hour of them would fill the memory.
class SoundReader {
public:
    // For mixing, all have the same rate and one channel or two. Fails when there is no sound.
    enum class Form { AsItIs, ForMixing };
    static constexpr int mixingRate = 44100;
    explicit SoundReader(const QString &file, Form form = Form::AsItIs);

    int rate() const { return rate_; }
    int channels() const { return channels_; }

    // The next moments of all channels, a sample of each after the other; fewer at the end, then none.
    QList<float> read(qsizetype moments);

private:
    qsizetype gather(qsizetype bytes);

    ChildProgram decoder_;
    QByteArray gathered_;
    bool isOver_ = false;
    int rate_ = 0;
    int channels_ = 0;
};
