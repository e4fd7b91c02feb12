#pragma once

#include "Platform/Programs/ChildProgram.h"

#include <QImage>

namespace VideoClip {

// Makes a film of pictures, one for each frame. It takes its time: never on the main thread.
class Writer {
public:
    // Takes the place of any file there. An odd side loses a pixel.
    Writer(const QString &file, QSize size, int perSecond);

    // Stretched to fill the frame.
    void add(const QImage &picture);

    // The film is whole. Gives its length in seconds.
    double finish();

private:
    [[noreturn]] void fail();

    const QSize size_;
    const int perSecond_;
    int frames_ = 0;
    QByteArray errors_;
    const ChildProgram::Take take_ = [this](ChildProgram::Stream, QByteArrayView bytes) { errors_.append(bytes); };
    ChildProgram encoder_;
};

}
