#pragma once

#include "Inbox/InboxWaiting.h"
#include "Made/Artifacts.h"
#include "Projects/ProjectRoster.h"
#include "Shared/Chats/ActiveChats.h"
#include "Staff/AgentRoster.h"
#include "Staff/PeopleRoster.h"
#include "Staff/TeamRoster.h"

// What the panel shows of the workspace on screen.
class PanelState : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(InboxWaiting *inbox READ inbox NOTIFY entered)
    Q_PROPERTY(ActiveChats *activeChats READ activeChats NOTIFY entered)
    Q_PROPERTY(Artifacts *artifacts READ artifacts NOTIFY entered)
    Q_PROPERTY(AgentRoster *agents READ agents NOTIFY entered)
    Q_PROPERTY(PeopleRoster *people READ people NOTIFY entered)
    Q_PROPERTY(TeamRoster *teams READ teams NOTIFY entered)

public:
    PanelState();

    InboxWaiting *inbox() const { return inbox_.get(); }
    ActiveChats *activeChats() const { return activeChats_.get(); }
    Artifacts *artifacts() const { return artifacts_.get(); }
    AgentRoster *agents() const { return agents_.get(); }
    PeopleRoster *people() const { return people_.get(); }
    TeamRoster *teams() const { return teams_.get(); }
    ProjectRoster *projects() const { return projects_.get(); }
    Q_SIGNAL void entered();

    // A new chat in a window of its own.
    Q_INVOKABLE void start(const QString &text, const QStringList &files);

private:
    void makeModels();

    QString folder_; // the workspace's
    std::shared_ptr<InboxWaiting> inbox_;
    std::shared_ptr<ActiveChats> activeChats_;
    std::shared_ptr<Artifacts> artifacts_;
    std::shared_ptr<AgentRoster> agents_;
    std::shared_ptr<PeopleRoster> people_;
    std::shared_ptr<TeamRoster> teams_;
    std::shared_ptr<ProjectRoster> projects_;
};
