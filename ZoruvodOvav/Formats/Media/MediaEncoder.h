#pragma once

#include "Platform/Programs/ChildProgram.h"

// ffmpeg, as it makes a file of what is written to it.
class MediaEncoder {
public:
    // `source` says what is written, `form` what becomes of it. Takes the place of any file there. `work` is the beginning of the sentence
    // for a failure: "The film couldn't be written".
    MediaEncoder(const QString &file, const QStringList &source, const QStringList &form, const QString &work);

    void write(const QByteArray &bytes);
    void finish(); // the file is whole

private:
    [[noreturn]] void fail();

    const QString work_;
    QByteArray errors_;
    const ChildProgram::Take take_ = [this](ChildProgram::Stream, QByteArrayView bytes) { errors_.append(bytes); };
    ChildProgram program_;
};
