#pragma once

#include <QAudioDevice>
#include <QThread>
#include <functional>
#include <span>

// Takes up what a microphone hears, on a thread of its own: 16-bit samples, 16,000 a second, of one channel.
class Listener {
public:
    using Samples = std::span<const qint16>;
    struct Heard {
        std::function<void(Samples)> samples; // called on that thread
        std::function<void()> failed = [] {}; // the sound server is gone; on that thread, too
    };

    Listener(const QAudioDevice &device, const Heard &heard);
    Listener(const Listener &) = delete;
    // Lets go of the microphone: nothing more is handed over from then on.
    ~Listener();

private:
    class Source;
    QThread thread_;
    Source *const source_;
};
