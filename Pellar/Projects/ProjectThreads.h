#pragma once

#include "Projects/ProjectRoster.h"
#include "Staff/AgentRoster.h"
#include "Staff/ChatTabs.h"

#include <map>

// The projects of a workspace as one window shows them: which one is chosen there, and the chats that are open in each.
// The chats end with it.
class ProjectThreads : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    Q_PROPERTY(ProjectRoster *projects READ projects CONSTANT)
    OBSERVED(QString, chosen) // a project's handle, or empty
    OPTIONAL_OBSERVED(Project, project) // the chosen one
    Q_PROPERTY(ChatTabs *tabs READ tabs NOTIFY tabsChanged) // of the chosen project; null without one
    Q_PROPERTY(QAbstractItemModel *groupChats READ groupChats CONSTANT) // of AgentChat: those with everybody on the chosen project
    OBSERVED(bool, canBegin) // whether there is an agent on the project with whom a new thread can begin

public:
    explicit ProjectThreads(const Workspace &workspace);

    ProjectRoster *projects() const { return projects_.get(); }
    ChatTabs *tabs() const { return shown_; }
    Q_SIGNAL void tabsChanged();
    Rows<AgentChat, &AgentChat::id> *groupChats() { return &groupChats_; }

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void choose(const QString &project); // an empty handle: none
    Q_INVOKABLE void toggle(const QString &project) { choose(chosen() == project ? QString() : project); }
    // Chooses a project at once when it is known, else when the roster was read anew. Then `then` is called. Nothing happens when there is
    // no such project, or when the user has chosen another meanwhile.
    void show(
        const QString &project, const std::function<void()> &then = [] {});

    // What follows concerns the chosen project.
    Q_INVOKABLE void newThread(); // with its lead, or its first agent
    Q_INVOKABLE void newThreadWith(const Agent &agent);
    Q_INVOKABLE void openGroupChat(const AgentChat &chat);
    Q_INVOKABLE void open(const SessionInfo &thread); // a saved one

    // Chooses the project whose chat this is, and brings it to the front. False when it isn't open here.
    bool reveal(Conversation *chat);
    bool holdsSession(const QString &session) const;

private:
    void settle(const QString &handle);
    ChatTabs *tabsOf(const Project &project);
    std::optional<Agent> starter() const;
    void findGroupChats();

    const Workspace workspace_;
    const std::shared_ptr<ProjectRoster> projects_;
    const std::shared_ptr<AgentRoster> agents_;
    std::map<QString, std::unique_ptr<ChatTabs>> tabs_; // by the project's handle
    ChatTabs *shown_ = nullptr; // the chosen project's
    Errand reading_; // of the group chats
    int choices_ = 0; // how often one was chosen
    Rows<AgentChat, &AgentChat::id> groupChats_;
};
