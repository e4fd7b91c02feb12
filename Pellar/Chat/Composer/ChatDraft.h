#pragma once

#include "Chat/Composer/AttachedFiles.h"

// What is written in a chat's box, and attached there. It belongs to the chat until it is sent.
class ChatDraft : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY textChanged)
    Q_PROPERTY(AttachedFiles *attached READ attached CONSTANT)

public:
    const QString &text() const { return text_; }
    void setText(const QString &text);
    Q_SIGNAL void textChanged();
    AttachedFiles *attached() { return &attached_; }

private:
    QString text_;
    AttachedFiles attached_;
};
