#pragma once

#include "Projects/ProjectRoster.h"
#include "Staff/AgentRoster.h"
#include "Staff/PartnerTabs.h"

// The projects of a workspace as one window shows them: which one is chosen there, and the chats that are open in each.
class ProjectThreads : public PartnerTabs {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    Q_PROPERTY(ProjectRoster *projects READ projects CONSTANT)
    OBSERVED(QString, chosen) // a project's handle, or empty
    OPTIONAL_OBSERVED(Project, project) // the chosen one
    Q_PROPERTY(QAbstractItemModel *groupChats READ groupChats CONSTANT) // of AgentChat: those with everybody on the chosen project
    OBSERVED(bool, canBegin) // whether there is an agent on the project with whom a new thread can begin

public:
    explicit ProjectThreads(const Workspace &workspace);

    ProjectRoster *projects() const { return projects_.get(); }
    Rows<AgentChat, &AgentChat::id> *groupChats() { return &groupChats_; }

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void choose(const QString &project); // an empty handle: none
    void chooseNobody() override { choose({}); }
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

private:
    void settle(const QString &handle);
    std::optional<Agent> starter() const;

    bool isKnown(const QString &project) const override { return projects_->project(project).has_value(); }
    void turnTo(const QString &project) override { choose(project); }
    void settle() override { settle(chosen()); }
    void findChats() override; // those with everybody
    void openBrokenOut(const QString &project, const BrokenOut &thread) override;

    const std::shared_ptr<ProjectRoster> projects_;
    const std::shared_ptr<AgentRoster> agents_;
    Errand reading_; // of the group chats
    Rows<AgentChat, &AgentChat::id> groupChats_;
};
