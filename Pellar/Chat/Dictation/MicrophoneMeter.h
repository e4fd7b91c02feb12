#pragma once

#include "Chat/Dictation/Listener.h"
#include "Platform/Observed.h"
#include "Platform/Record.h"

#include <QtQml/qqmlregistration.h>

struct Microphone {
    Q_GADGET
    FIELD(QString, id)
    FIELD(QString, name)
public:
    bool operator==(const Microphone &) const = default;
};

// The microphones of this computer, and how loud the chosen one hears the user.
class MicrophoneMeter : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(double, level) // from 0 to 1
    OBSERVED(QList<Microphone>, microphones)
    OPTIONAL_OBSERVED(Microphone, usual) // what the system listens to by itself

public:
    ~MicrophoneMeter() override { stop(); }

    Q_INVOKABLE void listen(const QString &id);
    Q_INVOKABLE void stop();

    // The default input for one that isn't there; null when there is none at all.
    static QAudioDevice device(const QString &id);
    // −50 dB and less is 0, full scale is 1.
    static double levelOf(Listener::Samples samples);

private:
    void refresh();
    void take(double level);

    std::unique_ptr<Listener> listener_;
};
