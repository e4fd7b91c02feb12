#pragma once

#include "Chat/Transcript/ChatLines.h"
#include "Chat/Transcript/ChatSearch.h"
#include "Platform/Observed.h"

#include <QPointer>
#include <QTimer>

// The find field of a chat: the places where its words stand in the transcript, and the one that it has come to.
class ChatFinder : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ChatLines *lines READ lines WRITE setLines)
    Q_PROPERTY(QString words READ words WRITE setWords NOTIFY wordsChanged)
    OBSERVED(int, count)
    OBSERVED(int, place) // the number of the current hit, from 0
    OBSERVED(QVariant, at) // that hit, a ChatHit; undefined without one

public:
    explicit ChatFinder(QObject *parent = nullptr);

    ChatLines *lines() const { return lines_; }
    void setLines(ChatLines *lines);

    const QString &words() const { return words_; }
    // For when the field opens: the chat is read ahead, so that the first letter finds as fast as any other.
    Q_INVOKABLE void prepare();

    // New words lead to the last hit, which is the nearest to the end of the chat.
    void setWords(const QString &words);
    Q_SIGNAL void wordsChanged();

    // To the next hit or the one before; behind the last comes the first.
    Q_INVOKABLE void step(bool forward);
    // The current hit is to be brought into view.
    Q_SIGNAL void came();

private:
    void find();
    void readOn();
    void go(int place);

    QPointer<ChatLines> lines_;
    QString words_;
    ChatSearch search_;
    QList<ChatHit> hits_;
    QTimer changed_; // once for many changes
    QTimer reading_;
    QList<LiveItem> unread_; // the next one last
};
