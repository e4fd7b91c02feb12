#include "Sessions/Groups/ProjectChats.h"

#include "Records/ProjectMembership.h"
#include "Sessions/Groups/TeamChat.h"
#include "Sessions/Saved/SavedSession.h"

static bool sits(const QList<Participant<Agent>> &speakers, const QString &handle)
{
    return std::ranges::any_of(speakers, [&](const Participant<Agent> &speaker) { return speaker.who.handle == handle; });
}

TeamSeat ProjectChats::seat(const Project &project, bool isMain)
{
    const QString agents = project.file.section('/', 0, -4) + "/agents";
    QList<Participant<Agent>> speakers = Projects::memberAgents(project, agents);
    const QList<Participant<Team>> teams = Projects::memberTeams(project, agents);
    for (const auto &[team, teamsPart] : teams)
        for (const auto &[agent, part] : Teams::agents(team, project.handle, agents))
            if (!sits(speakers, agent.handle))
                speakers.append({agent, (part.isEmpty() ? "" : part + ", ") + "on the " + team.name + " team"});

    QString lead = sits(speakers, project.lead) ? project.lead : QString();
    if (lead.isEmpty()) {
        const QList<Agent> all = Agents::discover(agents).agents;
        if (const auto chief = std::ranges::find(all, true, &Agent::isChiefOfStaff); chief != all.end()) {
            lead = chief->handle;
            if (!sits(speakers, lead))
                speakers.append({*chief, "standing in as the project's lead until it has one"});
        }
    }
    std::ranges::stable_partition(speakers, [&](const Participant<Agent> &speaker) { return speaker.who.handle == lead; });

    Team team = room(project);
    team.lead = lead;
    for (const auto &[agent, part] : speakers)
        team.members.append({.handle = agent.handle, .part = part});
    return {.team = team, .lead = lead, .members = speakers, .isMain = isMain, .project = project, .teams = teams};
}

std::optional<Agent> ProjectChats::lead(const Project &project)
{
    const TeamSeat seat = ProjectChats::seat(project);
    return seat.lead.isEmpty() ? std::nullopt : std::optional(seat.members.first().who);
}

Team ProjectChats::room(const Project &project)
{
    return {.handle = project.handle, .name = project.name, .description = project.description, .file = project.file};
}

QList<TeamChatInfo> ProjectChats::list(const Project &project)
{
    return TeamChats::list(room(project));
}

std::optional<TeamChatInfo> ProjectChats::mainInfo(const Project &project)
{
    return TeamChats::mainInfo(room(project));
}

std::shared_ptr<TeamChat> ProjectChats::open(const QString &id, const Project &project, const CallerContext &context)
{
    return SavedSession::isID(id) && TeamChats::kept(TeamChats::folder(id, room(project))) ? begin(project, context, id) : nullptr;
}

std::shared_ptr<TeamChat> ProjectChats::begin(const Project &project, const CallerContext &context, const QString &id)
{
    return std::make_shared<TeamChat>(room(project), id, context, project);
}

void ProjectChats::remove(const QString &id, const Project &project)
{
    if (id == TeamChats::mainID)
        throw Failure("A project's main chat isn't deleted: it goes with the project.");
    TeamChats::remove(id, room(project));
}
