#include "Chat/Dictation/Listener.h"

#include <QAudioSource>
#include <QTimer>

// Qt writes into it what it records.
class Listener::Source : public QIODevice {
public:
    Source(const QAudioDevice &device, const Heard &heard) : device_(device), heard_(heard) { }

    void start()
    {
        QAudioFormat format;
        format.setSampleRate(16'000);
        format.setChannelCount(1);
        format.setSampleFormat(QAudioFormat::Int16);
        open(QIODevice::WriteOnly);
        source_ = std::make_unique<QAudioSource>(device_, format);
        const auto look = [this] {
            if (source_->error() != QAudio::NoError && source_->error() != QAudio::UnderrunError)
                heard_.failed();
        };
        connect(source_.get(), &QAudioSource::stateChanged, this, look);
        source_->start(this);
        look();
        // A sound server that is gone may give no sign but this: even in silence, samples come all the time.
        watch_.callOnTimeout(this, [this] {
            if (++quiet_ == 3)
                heard_.failed();
        });
        watch_.start(1000);
    }

    void stop()
    {
        watch_.stop();
        if (source_) {
            source_->disconnect(this);
            source_->stop();
        }
        source_.reset();
    }

protected:
    qint64 readData(char *, qint64) override { return -1; }
    qint64 writeData(const char *data, qint64 count) override
    {
        quiet_ = 0;
        heard_.samples({reinterpret_cast<const qint16 *>(data), size_t(count) / sizeof(qint16)});
        return count;
    }

private:
    const QAudioDevice device_;
    const Heard heard_;
    std::unique_ptr<QAudioSource> source_;
    QTimer watch_{this};
    int quiet_ = 0; // seconds without a sample
};

Listener::Listener(const QAudioDevice &device, const Heard &heard) : source_(new Source(device, heard))
{
    source_->moveToThread(&thread_);
    thread_.start();
    QMetaObject::invokeMethod(source_, [this] { source_->start(); });
}

Listener::~Listener()
{
    QMetaObject::invokeMethod(source_, [this] { source_->stop(); });
    source_->deleteLater();
    thread_.quit(); // after both
    thread_.wait();
}
