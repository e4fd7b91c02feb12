#pragma once

#include "Chat/Composer/AttachedFiles.h"
#include "Platform/JsonName.h"

#include <QDateTime>

// A message as it was typed.
struct ChatMessage {
    QString text{};
    QStringList files{};
    QDateTime at{}; // when it was sent; invalid before that
    bool operator==(const ChatMessage &) const = default;

    // Whether it is what somebody said there. Times are kept to the second.
    bool isSaid(const QString &words, const QDateTime &when) const { return words.trimmed() == text.trimmed() && when >= at.addSecs(-1); }
};

// What is written in a chat's box, and attached there. It belongs to the chat until it is sent, and comes back when it got no answer.
class ChatDraft : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY textChanged)
    Q_PROPERTY(AttachedFiles *attached READ attached CONSTANT)

public:
    explicit ChatDraft(QObject *parent = nullptr);

    const QString &text() const { return text_; }
    void setText(const QString &text);
    Q_SIGNAL void textChanged();
    AttachedFiles *attached() { return &attached_; }
    Q_INVOKABLE void clear();

    // Whoever shows it in another form writes what that holds, at once.
    Q_SIGNAL void due();

    // Above what the user has begun meanwhile.
    void giveBack(const ChatMessage &message);

    // A message waits for its answer. Whoever learns how that has ended says so.
    void hold(const ChatMessage &message);
    void settle(const ChatMessage &message, bool isAnswered);

    Q_SIGNAL void changed(); // any of it

    // As it is kept on the disk; empty when there is nothing to keep. What an earlier program still waited for is given back or
    // forgotten when somebody can tell whether it was answered.
    Json json() const;
    void read(const Json &json);
    void settleLeft(const std::function<bool(const ChatMessage &)> &isAnswered);
    bool forgetLeft(const QString &words, const QDateTime &when);

private:
    QString text_;
    AttachedFiles attached_;
    QList<ChatMessage> held_, left_;
};
