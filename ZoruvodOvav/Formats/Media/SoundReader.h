#pragma once

#include "Platform/Failure.h"
#include "Platform/Programs/ChildProgram.h"

#include <QList>

// The first sound in a file, as samples that are read piece by piece: an hour of them would fill the memory.
class SoundReader {
public:
    struct NoSound : Failure {
        using Failure::Failure;
    };
    // For mixing, all have the same rate and one channel or two. Fails as `NoSound` when there is none.
    enum class Form { AsItIs, ForMixing };
    static constexpr int mixingRate = 44100;
    explicit SoundReader(const QString &file, Form form = Form::AsItIs);

    int rate() const { return rate_; }
    int channels() const { return channels_; }

    // The next moments of all channels, a sample of each after the other; fewer at the end, then none. Fails when nothing more comes
    // before that.
    QList<float> read(qsizetype moments);

    inline static std::chrono::milliseconds patience{20'000}; // a damaged file may keep the decoder busy for ever

private:
    qsizetype gather(qsizetype bytes);

    const QString file_;
    ChildProgram decoder_;
    QByteArray gathered_;
    bool isOver_ = false;
    int rate_ = 0;
    int channels_ = 0;
};
