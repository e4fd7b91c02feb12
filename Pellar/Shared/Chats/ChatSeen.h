#pragma once

#include "Platform/Observed.h"
#include "Records/Workspace.h"
#include "Shared/KeptFile.h"

#include <QDateTime>

// When the user last looked at each chat of each workspace, and which chats are on screen now. Chats go by InboxPlace::chatID.
class ChatSeen : public QObject {
    Q_OBJECT
    OBSERVED(int, changes) // grows with each look: marks of what is new are then worked out again

public:
    // The one of the program.
    static ChatSeen &shared();
    ChatSeen();

    struct Kept {
        QDateTime since; // what was last said before this, and was never looked at, isn't new
        QMap<QString, QDateTime> seen; // by the chat
        bool operator==(const Kept &) const = default;
    };
    const Kept &kept(const Workspace &workspace, const QDateTime &now = QDateTime::currentDateTimeUtc());
    void look(const QString &chat, const Workspace &workspace, const QDateTime &now = QDateTime::currentDateTimeUtc());

    // A view begins to show a chat, or stops.
    void watch(const QString &chat, const Workspace &workspace, bool isShown);
    bool isWatched(const QString &chat, const Workspace &workspace) const;

private:
    struct Record {
        QString folder;
        KeptFile file;
        Kept kept;
        void write();
    };
    Record &record(const Workspace &workspace, const QDateTime &now);

    QMap<QString, Record> records_; // by the workspace's handle
    QMap<std::pair<QString, QString>, int> watched_; // how many views show a chat, by the workspace's handle and the chat
};
