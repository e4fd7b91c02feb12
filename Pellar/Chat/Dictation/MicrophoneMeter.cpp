#include "Chat/Dictation/MicrophoneMeter.h"

#include "Platform/MainThread.h"

#include <QMediaDevices>
#include <QPointer>
#include <cmath>

static Microphone microphone(const QAudioDevice &device)
{
    return {QString::fromUtf8(device.id()), device.description()};
}

QAudioDevice MicrophoneMeter::device(const QString &id)
{
    for (const QAudioDevice &device : QMediaDevices::audioInputs())
        if (!id.isEmpty() && device.id() == id.toUtf8())
            return device;
    return QMediaDevices::defaultAudioInput();
}

double MicrophoneMeter::levelOf(Listener::Samples samples)
{
    float sum = 0;
    for (const qint16 sample : samples)
        sum += float(sample) * float(sample);
    const float mean = samples.empty() ? 0 : sum / float(samples.size()) / (32768.f * 32768.f), loudness = 10 * std::log10(mean);
    return mean > 0 && loudness > -50 ? std::min(1.f, (loudness + 50) / 50) : 0;
}

void MicrophoneMeter::refresh()
{
    QList<Microphone> all;
    for (const QAudioDevice &device : QMediaDevices::audioInputs())
        all.append(microphone(device));
    set_microphones(all);
    const QAudioDevice usual = QMediaDevices::defaultAudioInput();
    set_usual(usual.isNull() ? std::nullopt : std::optional(microphone(usual)));
}

void MicrophoneMeter::listen(const QString &id)
{
    stop();
    refresh();
    const QAudioDevice chosen = device(id);
    if (chosen.isNull())
        return;
    listener_ = std::make_unique<Listener>(chosen, Listener::Heard{.samples = [meter = QPointer(this)](Listener::Samples samples) {
        MainThread::later([meter, level = levelOf(samples)] {
            if (meter)
                meter->take(level);
        });
    }});
}

void MicrophoneMeter::stop()
{
    listener_.reset();
    set_level(0);
}

// Up at once, and down slowly.
void MicrophoneMeter::take(double level)
{
    if (listener_)
        set_level(std::max(level, level_ * 0.85));
}
