#include "Chat/Dictation/Dictation.h"

#include "Chat/Dictation/DictationSettings.h"
#include "Chat/Dictation/MicrophoneMeter.h"
#include "Platform/Failure.h"
#include "Platform/MainThread.h"
#include "Platform/Preferences.h"
#include "Platform/Programs/ChildProgram.h"
#include "Platform/Wording.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QPointer>
#include <csignal>

using namespace std::chrono_literals;

static QPointer<Dictation> current;

// A voice and its microphone are levelled anew only once.
static QString levelKey(const QString &microphone)
{
    return "dictationLevel." + QString::fromLatin1(QCryptographicHash::hash(microphone.toUtf8(), QCryptographicHash::Sha1).toHex());
}

Dictation::~Dictation()
{
    listener_.reset();
    if (reader_)
        reader_->signal(SIGKILL);
}

void Dictation::start()
{
    if (reader_)
        return;
    if (current && current != this)
        current->stop(true);
    current = this;
    isDropping_ = hasFailed_ = false;
    set_heard({});
    set_trouble({});
    set_phase(Preparing);
    try {
        listen();
    } catch (const Failure &failure) {
        end(failure.message());
    }
}

void Dictation::listen()
{
    const std::optional<QString> model = DictationSettings::modelFor(DictationSettings::language());
    if (!model)
        throw Failure("Dictation isn't available in that language on this " MACHINE ". Choose another beside the microphone.");
    const QAudioDevice device = MicrophoneMeter::device(DictationSettings::microphone());
    if (device.isNull())
        throw Failure("No microphone was found.");
    microphone_ = QString::fromUtf8(device.id());

    const QStringList level = Preferences::shared().text(levelKey(microphone_)).split(' ', Qt::SkipEmptyParts);
    try {
        reader_ = std::make_shared<ChildProgram>(
            ProgramCommand{.program = QCoreApplication::applicationDirPath() + "/SpeechReader", .arguments = QStringList{*model} + level},
            ChildProgram::Input::Kept);
    } catch (const Failure &failure) {
        throw Failure("Dictation stopped: " + failure.message());
    }
    errand_ = Errand(
        [reader = reader_, self = QPointer(this)] {
            QByteArray rest, errors;
            reader->follow([&](ChildProgram::Stream stream, QByteArrayView piece) {
                if (stream == ChildProgram::Stream::Errors) {
                    errors += piece;
                    return;
                }
                rest += piece;
                for (qsizetype end; (end = rest.indexOf('\n')) >= 0; rest.remove(0, end + 1))
                    MainThread::later([self, line = rest.first(end)] {
                        if (self)
                            self->read(line);
                    });
            });
            const ProgramEnd end = reader->end();
            return end.bySignal || end.number != 0 ? QString::fromUtf8(errors.isEmpty() ? end.words().toUtf8() : errors).trimmed()
                                                   : QString();
        },
        [this](auto result) {
            const QString reason = result.get();
            end(reason.isEmpty() || hasFailed_ || phase() == Finishing ? trouble() : "Dictation stopped: " + reason);
        });

    // What is said while the model loads waits in the program's input.
    listener_ = std::make_unique<Listener>(device,
        Listener::Heard{.samples =
                            [reader = reader_, self = QPointer(this), isFirst = true](Listener::Samples samples) mutable {
                                try {
                                    reader->write(QByteArray(reinterpret_cast<const char *>(samples.data()), samples.size_bytes()));
                                } catch (const Failure &) { // it has ended, and tells so itself
                                }
                                if (std::exchange(isFirst, false))
                                    MainThread::later([self] {
                                        if (self && self->phase() == Preparing)
                                            self->set_phase(Listening);
                                    });
                            },
            .failed =
                [self = QPointer(this)] {
                    MainThread::later([self] {
                        if (!self || !self->listener_)
                            return;
                        self->hasFailed_ = true;
                        self->set_trouble("Dictation stopped: the microphone can't be heard any more. If that goes on, restart Pellar.");
                        self->stop(true);
                    });
                }});
}

void Dictation::stop(bool keeping)
{
    if (!reader_)
        return;
    isDropping_ |= !keeping;
    if (phase() == Finishing)
        return;
    set_phase(Finishing);
    listener_.reset();
    reader_->endInput();
    patience_.setSingleShot(true);
    patience_.callOnTimeout(this, [this] {
        if (reader_)
            reader_->signal(SIGKILL);
    });
    patience_.start(4s);
}

void Dictation::read(const QByteArray &line)
{
    const QString kind = QString::fromUtf8(line).section(' ', 0, 0), text = QString::fromUtf8(line).section(' ', 1).trimmed();
    if (kind == "mean")
        return Preferences::shared().set(levelKey(microphone_), text);
    if (isDropping_ || !reader_)
        return;
    DictatedWords words = heard();
    words.unsettled = kind == "guess" ? text : QString();
    if (kind == "text" && !text.isEmpty())
        words.settled += (words.settled.isEmpty() ? "" : " ") + text;
    set_heard(words);
}

void Dictation::end(const QString &trouble)
{
    patience_.stop();
    patience_.disconnect(this);
    listener_.reset();
    reader_.reset();
    set_trouble(trouble);
    set_phase(Idle);
}
