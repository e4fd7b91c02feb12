#pragma once

#include "Records/Team.h"
#include "Sessions/Groups/TeamChats.h"
#include "Shared/Chats/AgentChat.h"
#include "Shared/Lists/Roster.h"

class AgentRoster;

// The teams of one workspace. Teams and members are named by their handles.
class TeamRoster : public Roster {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    OBSERVED(QList<Team>, teams) // those that belong to no project
    OBSERVED(QList<Team>, owned) // those that belong to projects

public:
    explicit TeamRoster(const Workspace &workspace);

    std::optional<Team> team(const QString &handle) const; // among `teams`
    std::optional<Team> anyTeam(const QString &handle) const; // among those of projects, too

    // Each gives the team as it is then. Without a handle it gets one made from its name.
    Q_INVOKABLE void add(const QString &name, const QString &handle, const QString &description, Outcome *outcome);
    // Writes only what differs from `team`: the rest may have changed since that was read.
    Q_INVOKABLE void change(const Team &team, const QString &name, const QString &description, Outcome *outcome);
    Q_INVOKABLE void remove(const Team &team, Outcome *outcome); // with its chats

    // The first agent on a team without a lead becomes its lead.
    Q_INVOKABLE void addMembers(const QStringList &members, const QString &team, Outcome *outcome);
    Q_INVOKABLE void removeMember(const QString &member, const QString &team, Outcome *outcome);
    Q_INVOKABLE void setLead(const QString &member, const QString &team, Outcome *outcome);
    Q_INVOKABLE void makeChiefLead(const QString &team, Outcome *outcome); // the Chief of Staff joins, if need be

    // The chats of a team or a project as lists show them.
    static QList<AgentChat> listed(const QList<TeamChatInfo> &chats);

private:
    const std::shared_ptr<AgentRoster> agents_;
};
