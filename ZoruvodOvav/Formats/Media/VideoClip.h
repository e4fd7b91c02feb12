#pragma once

#include "Formats/Media/MediaEncoder.h"

#include <QImage>
#include <functional>
#include <optional>

class SoundReader;

// Films, and how loud sound is. All of it takes its time: never on the main thread.
namespace VideoClip {

// Makes a film of pictures, one for each frame.
class Writer {
public:
    // Takes the place of any file there. An odd side loses a pixel.
    Writer(const QString &file, QSize size, int perSecond);

    // Stretched to fill the frame.
    void add(const QImage &picture);

    // The film is whole. Gives its length in seconds.
    double finish();

private:
    const QSize size_;
    const int perSecond_;
    int frames_ = 0;
    MediaEncoder encoder_;
};

struct Details {
    int width = 0; // as it is shown
    int height = 0;
    bool hasSound = false;
    double seconds = 0;
    bool operator==(const Details &) const = default;
};
// Fails when there is no film in the file.
Details details(const QString &file);

struct Still {
    double seconds = 0; // when it is seen
    QByteArray picture{}; // JPEG
};
// Evenly spaced from near the start to near the end, a single one from the middle. The longer side has at most `edge` pixels.
QList<Still> stills(const QString &file, int count, int edge);

// In decibels relative to full scale, never below -120.
struct Loudness {
    double level = 0; // root mean square
    double peak = 0;
    bool operator==(const Loudness &) const = default;
};
// Of all that is heard: only some files tell their length, and not all of these rightly.
struct Heard {
    std::optional<Loudness> loudness{};
    double seconds = 0;
};
// Reads on to the end. `also` gets all samples.
Heard heard(SoundReader &sound, const std::function<void(const QList<float> &)> &also = {});
// Fails when there is no sound in the file.
Heard heard(const QString &file);

// The decibels by which to raise or lower each recording, so that all are about as loud as most of them and none is distorted.
QList<double> evening(const QList<std::optional<Loudness>> &recordings);

}
