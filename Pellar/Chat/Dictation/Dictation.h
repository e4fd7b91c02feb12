#pragma once

#include "Chat/Dictation/DictatedWords.h"
#include "Chat/Dictation/Listener.h"
#include "Platform/Observed.h"
#include "Platform/Task.h"

#include <QTimer>
#include <QtQml/qqmlregistration.h>

class ChildProgram;

// Turns what the user says into words, on this computer. One dictation runs at a time: starting another one ends it.
class Dictation : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(int, phase)
    OBSERVED(DictatedWords, heard)
    OBSERVED(QString, trouble)

public:
    enum Phase { Idle, Preparing, Listening, Finishing };
    Q_ENUM(Phase)

    ~Dictation() override;

    Q_INVOKABLE void start();
    // Without `keeping`, what is still to come is dropped.
    Q_INVOKABLE void stop(bool keeping);

private:
    void listen();
    void read(const QByteArray &line);
    void end(const QString &trouble);

    std::shared_ptr<ChildProgram> reader_; // turns the sound into lines; there while a dictation runs
    std::unique_ptr<Listener> listener_;
    Errand errand_;
    QTimer patience_; // with the last words
    QString microphone_; // by which its level is kept
    bool isDropping_ = false;
    bool hasFailed_ = false;
};
