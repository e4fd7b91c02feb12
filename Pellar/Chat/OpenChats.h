#pragma once

#include "Chat/Conversation.h"
#include "Records/RecordFile.h"

// All open chats of the program, whichever window shows them. A chat enters itself. Whoever made it holds it, and lets it go when it
// was closed. Those of a workspace that was removed are closed by themselves.
class OpenChats : public QObject {
    Q_OBJECT

public:
    static OpenChats &shared();
    OpenChats();

    // In the order in which they were made.
    const QList<Conversation *> &all() const { return all_; }
    QList<Conversation *> in(const QString &workspace) const; // by its handle
    QList<Conversation *> of(const QString &session, const QString &workspace) const; // the same saved chat in several windows

    // A chat came or went, or lists have something else to show of one: its name, its work, its questions, its failure.
    Q_SIGNAL void changed();

    // Close a saved chat, or the chats of an agent, a team, a project (threads with agents too) or a whole workspace. `then` is called when
    // all their work has ended, which may take a while: a folder in which they write goes only after that.
    using Then = std::function<void()>;
    void closeSaved(const QString &session, const Workspace &workspace, const Then &then);
    void closeAgents(const QString &handle, const Workspace &workspace, const Then &then);
    void closeTeams(const QString &handle, const Workspace &workspace, const Then &then);
    void closeProjects(const QString &handle, const Workspace &workspace, const Then &then);
    void closeAll(
        const QString &workspace, const Then &then = [] {});

    // The agents, teams or projects of a workspace, as they were just read. Chats with them take what has changed.
    template <class Record>
    void renew(const QList<Record> &records, const Workspace &workspace)
    {
        for (Conversation *chat : in(workspace.handle))
            chat->renew(records);
    }
    // The folders of all records of a kind ("agent", "team", "project"), read after these. Where one is gone since the last time, or is
    // another one by now, its chats are closed, and what was begun in them and in its form is forgotten, as when it is removed here.
    void closeGone(const QString &kind, const std::optional<RecordFile::Births> &folders, const Workspace &workspace);
    // A team or a project has other members, or another lead.
    void hearSpeakers(const Workspace &workspace);

private:
    friend Conversation;
    void enter(Conversation *chat);
    void leave(Conversation *chat);
    void close(const QString &workspace, const std::function<bool(const ChatDescription &)> &isMeant, const Then &then);

    QList<Conversation *> all_;
    // As they were read last, by the workspace's handle, and by its folder with the kind.
    QMap<std::pair<QString, QString>, RecordFile::Births> folders_;
};
