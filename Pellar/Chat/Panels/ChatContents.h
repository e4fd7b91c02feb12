#pragma once

#include "Chat/Conversation.h"

#include <QPointer>
#include <QTimer>

// One thing that was said in a chat, in short.
struct ChatGist {
    Q_GADGET
    FIELD(int, id) // of its entry
    FIELD(bool, isMine) // the user's
    FIELD(QString, text)
    FIELD(QDateTime, at)
public:
    bool operator==(const ChatGist &) const = default;
};

// One file that was given to a chat.
struct ChatFile {
    Q_GADGET
    FIELD(QString, id)
    FIELD(QString, path)
    FIELD(int, entry) // that it came with
    FIELD(QDateTime, at)
public:
    Q_INVOKABLE void open() const; // with the program that the user has for it
    bool operator==(const ChatFile &) const = default;
};

// What a chat holds, for a panel that lists it. It is read while there is such a panel.
class ChatContents : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Conversation *chat READ chat WRITE setChat REQUIRED)
    Q_PROPERTY(QAbstractItemModel *said READ said CONSTANT)
    Q_PROPERTY(QAbstractItemModel *files READ files CONSTANT)

public:
    explicit ChatContents(QObject *parent = nullptr);

    Conversation *chat() const { return chat_; }
    void setChat(Conversation *chat);
    Rows<ChatGist, &ChatGist::id> *said() { return &said_; }
    Rows<ChatFile, &ChatFile::id> *files() { return &files_; }

private:
    void read();
    QString gist(const LiveItem &entry);

    QPointer<Conversation> chat_;
    QTimer reading_; // a text that streams in is read now and then
    Rows<ChatGist, &ChatGist::id> said_;
    Rows<ChatFile, &ChatFile::id> files_;
    QHash<int, std::pair<QString, QString>> gists_; // of the replies, by their entries: the text and its gist
};
