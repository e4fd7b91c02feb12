#pragma once

#include "Activity/RoutineRoster.h"
#include "Inbox/InboxWaiting.h"
#include "Manager/ManagerChoice.h"
#include "Manager/ManagerRead.h"
#include "Manager/Organization/ManagerOrganization.h"
#include "Manager/Pages/ManagerPages.h"
#include "Projects/ProjectRoster.h"
#include "Staff/AgentRoster.h"
#include "Staff/PeopleRoster.h"
#include "Staff/TeamRoster.h"

// All that a manager's window knows of its workspace, and the pages that are made of it. What its rosters have is shared with the other
// windows; the rest is read when it is asked to.
class ManagerDesk : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    OBSERVED(bool, isReading)

public:
    explicit ManagerDesk(const Workspace &workspace);

    const Workspace &workspace() const { return workspace_; }
    bool isRead() const; // before that all pages are empty
    Q_INVOKABLE void refresh();
    // Any page may be different now. Told once for what happens together.
    Q_SIGNAL void changed();

    // Tabs and what is chosen there go by their IDs.
    ManagerPage page(const QString &tab, const QString &chosen, const QDateTime &now) const;
    QList<ManagerGroup> groups(const QString &tab, const QDateTime &now) const; // for the sidebar
    std::optional<ManagerGroup> filters(const QString &tab) const; // where the sidebar narrows the page
    const ManagerOrganization &organization() const { return organization_; }

    std::optional<Summon> summon(const QString &id) const; // what an item opens in the main window
    std::optional<ManagerItem> recipient(const QString &id) const; // the one with this ID, else the first
    std::optional<Project> project(const QString &id) const;
    void setStatus(Project::Status status, const Project &project, Outcome *outcome);

private:
    struct Live {
        int number; // an address may be another chat's by now
        QPointer<Conversation> chat;
        QString id() const { return "live/" + QString::number(number); }
    };
    void changeSoon();
    void update();
    QList<Agent> agents() const { return agents_->agents() + agents_->owned(); }
    QList<ListedRoutine> routines(const QDateTime &now) const;

    const Workspace workspace_;
    const std::shared_ptr<AgentRoster> agents_;
    const std::shared_ptr<TeamRoster> teams_;
    const std::shared_ptr<PeopleRoster> people_;
    const std::shared_ptr<ProjectRoster> projects_;
    const std::shared_ptr<RoutineRoster> routines_;
    const std::shared_ptr<InboxWaiting> waiting_;
    ManagerOrganization organization_;
    std::optional<ManagerRead> read_;
    QList<Live> live_; // the chats at work
    int numbers_ = 0;
    bool isChanging_ = false;
    Errand reading_; // the latest; earlier ones are let go
};
