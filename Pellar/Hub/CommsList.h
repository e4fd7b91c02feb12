#pragma once

#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Platform/Rows.h"
#include "Records/Agent.h"
#include "Records/Workspace.h"
#include "Shared/Chats/ChatSeen.h"
#include "Shared/Lists/SortedList.h"

// An agent in the list of the hub.
struct CommsContact {
    Q_GADGET
    FIELD(QString, handle)
    FIELD(Agent, agent)
    FIELD(QString, said) // the latest line of its main chat
    FIELD(QDateTime, updated) // the latest of all its chats; invalid without any
    FIELD(bool, isWaiting) // the main chat holds something that the user hasn't seen
public:
    bool operator==(const CommsContact &) const = default;
};

// The agents of a workspace with what they said last. The view that shows it has it read again and again.
class CommsList : public SortedList {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
public:
    enum Filter { All, Active };
    Q_ENUM(Filter)

private:
    SETTABLE(Filter, filter)
    OBSERVED(int, count) // of all agents, listed or not
    OBSERVED(bool, isRead) // tells a list that isn't known yet from an empty one

public:
    explicit CommsList(const Workspace &workspace, ChatSeen &seen = ChatSeen::shared());

    Rows<CommsContact, &CommsContact::handle> *rows() override { return &rows_; }
    Q_INVOKABLE void refresh();

    // How long ago something was said: "now", "2 min. ago", "yesterday"
    Q_INVOKABLE static QString when(const QDateTime &at, const QDateTime &now);

private:
    // What was found out about one agent.
    struct Read {
        Agent agent;
        QDateTime main; // when something was last said in its main chat; invalid without one
        QString said; // there
        QDateTime latest; // in any of its chats
    };
    // When something was last said in the saved chats with each agent. They are looked through only when their folder has changed, as it
    // does when one is saved.
    struct Chats {
        QDateTime changed; // the folder
        QMap<QString, QDateTime> latest; // outside of projects
    };
    struct Found {
        QList<Read> agents;
        Chats chats;
    };
    static Chats chats(const Chats &known);
    static Found read(const Found &known);
    void update() override;

    const Workspace workspace_;
    ChatSeen &seen_;
    Found found_;
    Errand reading_; // the latest; earlier ones are let go
    Rows<CommsContact, &CommsContact::handle> rows_;
};
