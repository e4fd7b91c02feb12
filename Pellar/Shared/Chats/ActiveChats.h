#pragma once

#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Platform/Rows.h"
#include "Records/Workspace.h"
#include "Shared/Chats/InboxPlace.h"

#include <QDateTime>
#include <QtQml/qqmlregistration.h>

// A chat in which something was said lately.
struct ActiveChat {
    Q_GADGET
    FIELD(QString, id) // InboxPlace::chatID
    FIELD(InboxPlace, place)
    FIELD(QString, agent) // the handle of the one agent that the user talks to there; empty when that one is gone, too
    FIELD(QString, title) // may be empty for a saved chat
    FIELD(QString, with) // "Ada", "@gone", "the Design team"
    FIELD(QDateTime, updated)
    Q_PROPERTY(QString symbol READ symbol)
public:
    QString symbol() const; // of its place
    bool operator==(const ActiveChat &) const = default;
};

// The chats of one workspace in which something was said within the last hour, the latest first. It looks only when it is asked to.
class ActiveChats : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    Q_PROPERTY(QAbstractItemModel *chats READ chats CONSTANT) // of ActiveChat
    OBSERVED(int, agents) // how many are at work there

public:
    explicit ActiveChats(const Workspace &workspace) : workspace_(workspace) { }

    Rows<ActiveChat, &ActiveChat::id> *chats() { return &chats_; }
    Q_INVOKABLE void refresh();
    Q_SIGNAL void gathered(); // whatever came of it

    // Those of the current workspace. Reads files: never on the main thread.
    static QList<ActiveChat> gather(const QDateTime &now, std::chrono::seconds within);

private:
    const Workspace workspace_;
    Rows<ActiveChat, &ActiveChat::id> chats_;
    Errand errand_; // the latest refresh; earlier ones are let go
};
