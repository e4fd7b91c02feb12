#pragma once

#include "Records/Person.h"
#include "Records/Project.h"
#include "Records/Team.h"

// Who takes part in a project, and what belongs to it. An agent or a team that names projects belongs to those alone; one that names
// none is independent and may take part in any. `agents` is the workspace's agents folder, beside which its people and teams lie.
// Handles are taken with or without "@", in any letter case. A change begins from what the files hold now.
namespace Projects {

void addMember(const QString &handle, const QString &part, const Project &project, const QString &agents); // or gives it another part
void removeMember(const QString &handle, const Project &project, const QString &agents);
void setLead(const std::optional<QString> &handle, const Project &project, const QString &agents);

// Chained to a project, it belongs to that one too and takes part in it. Freed, it belongs to none.
void chain(const Team &team, const Project &project);
void free(const Team &team);
Agent chain(const QString &agent, const Project &project, const QString &agents);
Agent free(const QString &agent, const QString &agents);

// Takes the handle off all teams and projects: what an agent or a team had there that was removed isn't for the next one of its name.
void vacate(const QString &handle, const QString &agents);

// The members that are there and may take part.
QList<Participant<Agent>> memberAgents(const Project &project, const QString &agents);
QList<Participant<Person>> memberPeople(const Project &project, const QString &agents);
QList<Participant<Team>> memberTeams(const Project &project, const QString &agents);

// What belongs to it, and what of that belongs to nothing else and so goes with it.
QList<Agent> ownAgents(const Project &project, const QString &agents);
QList<Team> ownTeams(const Project &project, const QString &agents);
QList<Agent> agentsDeleted(const Project &project, const QString &agents);
QList<Team> teamsDeleted(const Project &project, const QString &agents);

// With its memory, tasks and chats. The first failure ends it; what was done stays done.
void remove(const Project &project, const QString &agents, bool trashes, const RecordEvents &events = {});

}
