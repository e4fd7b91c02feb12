/*
 * Keeps two records of who works where in step: the members and lead in PROJECT.md, and the list
 * of projects that each agent or team has itself. An empty list there means independent, free for
 * any project. Adding a member changes only the project's side, freeing only the other, while
 * chaining and removing a member deal with both. Changes are made under one shared lock and start
 * from records read again, since the objects passed in may be old. The agents' folder is the fixed
 * point from which people, teams and projects are found.
 */
#include "Records/ProjectMembership.h"

#include "Formats/Discard.h"
#include "Platform/Failure.h"
#include "Records/RecordFile.h"

#include <QFileInfo>

// "/w/agents" and "teams" give "/w/teams".
static QString beside(const QString &agents, const char *name)
{
    return QFileInfo(agents).path() + '/' + name;
}

// The members once stood under "team".
static void setMembers(const QList<ProjectMember> &members, const Project &project)
{
    // Both keys change together. Without members no "members" setting is written, and
    // Projects::read would then fall back to a "team" left behind and bring the old members back.
    Frontmatter::change({{"team", QStringList()}, {"members", ProjectMembers::lines(members)}}, {}, project.file);
}

// People are looked up only to give a clearer message; the call fails for them as well.
static Agent agentNamed(const QString &handle, const QString &agents)
{
    const QString wanted = RecordFile::handleIn(handle);
    if (const std::optional<Agent> agent = Agents::named(wanted, agents))
        return *agent;
    if (People::named(wanted, beside(agents, "people")))
        throw Failure("@" + wanted + " is a person, and this is for agents.");
    throw Failure("There's no agent or person called @" + wanted + ".");
}

// `member` is "The Design team" or "@ada".
static void checkThatItMay(const QString &member, const QStringList &projects, const Project &project)
{
    // An empty list passes, and so does one that names this project. An agent that belongs to
    // "shop" alone can't be added to "site".
    if (!projects.isEmpty() && !projects.contains(project.handle))
        throw Failure(member + " belongs to " + projects.join(", ") + ": chain it to " + project.name +
            " too, or free it, to have it on this project.");
}

// The list is passed by value, so the agent's or team's own copy stays as it was.
static QStringList without(QStringList projects, const Project &project)
{
    projects.removeAll(project.handle);
    return projects;
}

static QStringList with(QStringList projects, const Project &project)
{
    // Nothing here looks for duplicates: both callers first make sure that the project isn't in
    // the list.
    projects.append(project.handle);
    projects.sort();
    return projects;
}

// The handle is tried as a team, then as a person, then as an agent, and agentNamed fails if it is
// none of them. People have no list of projects, so there is nothing to check for them. Adding a
// member again replaces its part.
void Projects::addMember(const QString &handle, const QString &part, const Project &project, const QString &agents)
{
    const std::lock_guard lock(Frontmatter::changing);
    const QString wanted = RecordFile::handleIn(handle);
    if (const std::optional<Team> team = Teams::named(wanted, beside(agents, "teams"))) {
        checkThatItMay("The " + team->name + " team", team->projects, project);
    } else if (!People::named(wanted, beside(agents, "people"))) {
        const Agent agent = agentNamed(wanted, agents);
        checkThatItMay("@" + agent.handle, agent.projects, project);
    }
    // The members come from the record as it is now; writing those of the passed project could
    // undo a change made since it was read.
    setMembers(ProjectMembers::with(RecordFile::current(project, Projects::read).members, {.handle = wanted, .part = part}), project);
}

void Projects::removeMember(const QString &handle, const Project &project, const QString &agents)
{
    // setLead takes this lock again further down, so it has to be one that the same thread may
    // lock twice. The same goes for vacate.
    const std::lock_guard lock(Frontmatter::changing);
    const QString wanted = RecordFile::handleIn(handle);
    const Project now = RecordFile::current(project, Projects::read);
    if (!now.member(wanted))
        throw Failure("@" + wanted + " isn't a member of " + project.name + ".");
    // A member that doesn't belong to the project, an independent one for example, has no list to
    // change and just leaves the members.
    if (const std::optional<Team> team = Teams::named(wanted, beside(agents, "teams")); team && team->projects.contains(project.handle)) {
        // Taking away its one project would leave an empty list and so turn it into an independent
        // team unasked. With two, "shop" and "site", it keeps the other.
        if (team->projects.size() < 2)
            throw Failure("The " + team->name + " team belongs only to " + project.name +
                ". Free it first to keep it as an independent team, or delete it.");
        Teams::setProjects(without(team->projects, project), *team);
    }
    const QList<Agent> own = ownAgents(project, agents);
    if (const auto agent = std::ranges::find(own, wanted, &Agent::handle); agent != own.end()) {
        if (agent->projects.size() < 2)
            throw Failure(
                "@" + wanted + " belongs only to " + project.name + ". Free it first to keep it as an independent agent, or delete it.");
        Agents::setProjects(without(agent->projects, project), *agent);
    }
    // The refusals above come before this, so a member that may not go is still in the project's
    // list.
    setMembers(ProjectMembers::without(now.members, wanted), project);
    // The lead has to be a member, so the setting goes too. The empty argument means no handle,
    // which setLead takes as clearing it.
    if (now.lead == wanted)
        setLead({}, project, agents);
}

// Without a handle the setting is taken out. Otherwise it takes an agent that is a member and
// available to the project; a person or a team is refused here.
void Projects::setLead(const std::optional<QString> &handle, const Project &project, const QString &agents)
{
    const std::lock_guard lock(Frontmatter::changing);
    if (!handle)
        return Frontmatter::set("lead", {}, project.file);
    const QString wanted = RecordFile::handleIn(*handle);
    const QList<Participant<Agent>> members = memberAgents(RecordFile::current(project, Projects::read), agents);
    if (std::ranges::none_of(members, [&](const Participant<Agent> &member) { return member.who.handle == wanted; }))
        throw Failure("@" + wanted + " isn't an agent among " + project.name + "'s members: add it first, then make it the lead.");
    Frontmatter::set("lead", Frontmatter::line("lead", wanted), project.file);
}

// Takes a handle out of the teams and projects that have it. It is compared as it stands, so it
// must come in lower case and without "@".
void Projects::vacate(const QString &handle, const QString &agents)
{
    const std::lock_guard lock(Frontmatter::changing);
    for (const Team &team : Teams::having(handle, beside(agents, "teams")))
        Teams::removeMember(handle, team);
    for (const Project &project : discover(beside(agents, "projects")).projects) {
        if (project.member(handle))
            setMembers(ProjectMembers::without(project.members, handle), project);
        // The project here is the copy from before its members were written, so it still tells
        // whether the handle was its lead.
        if (project.lead == handle)
            setLead({}, project, agents);
    }
}

static void addIfMissing(const QString &handle, const Project &project)
{
    const Project now = RecordFile::current(project, Projects::read);
    // A member that is there already keeps its part; with would replace it by an empty one.
    if (!now.member(handle))
        setMembers(ProjectMembers::with(now.members, {.handle = handle}), project);
}

// Adds the project to the team's list, so a team that was independent is tied to it from now on,
// and then makes the team a member.
void Projects::chain(const Team &team, const Project &project)
{
    const std::lock_guard lock(Frontmatter::changing);
    const QStringList projects = RecordFile::current(team, Teams::read).projects;
    if (projects.contains(project.handle))
        throw Failure("The " + team.name + " team already belongs to " + project.name + ".");
    Teams::setProjects(with(projects, project), team);
    addIfMissing(team.handle, project);
}

// Clears the team's own list and leaves the projects' members alone, so it stays a member where it
// was one.
void Projects::free(const Team &team)
{
    const std::lock_guard lock(Frontmatter::changing);
    if (RecordFile::current(team, Teams::read).projects.isEmpty())
        throw Failure("The " + team.name + " team is independent already: it belongs to no project.");
    Teams::setProjects({}, team);
}

Agent Projects::chain(const QString &agent, const Project &project, const QString &agents)
{
    const std::lock_guard lock(Frontmatter::changing);
    const Agent found = agentNamed(agent, agents);
    if (found.projects.contains(project.handle))
        throw Failure("@" + found.handle + " already belongs to " + project.name + ".");
    Agents::setProjects(with(found.projects, project), found);
    addIfMissing(found.handle, project);
    // Read again to return the new list of projects. If the agent can't be found any more, the
    // copy from before the change is returned.
    return Agents::named(found.handle, agents).value_or(found);
}

// As for a team, the agent stays among the members of its projects.
Agent Projects::free(const QString &agent, const QString &agents)
{
    const std::lock_guard lock(Frontmatter::changing);
    const Agent found = agentNamed(agent, agents);
    if (found.projects.isEmpty())
        throw Failure("@" + found.handle + " is independent already: it belongs to no project.");
    Agents::setProjects({}, found);
    return Agents::named(found.handle, agents).value_or(found);
}

// A member that now belongs to other projects only is left out, though PROJECT.md still names it.
// The result follows the order of the members and carries their parts.
QList<Participant<Agent>> Projects::memberAgents(const Project &project, const QString &agents)
{
    QList<Agent> available = Agents::discover(agents).all();
    available.removeIf([&](const Agent &agent) { return !agent.isAvailable(project.handle); });
    return ProjectMembers::among(available, project.members);
}

QList<Participant<Person>> Projects::memberPeople(const Project &project, const QString &agents)
{
    return ProjectMembers::among(People::discover(beside(agents, "people")).people, project.members);
}

QList<Participant<Team>> Projects::memberTeams(const Project &project, const QString &agents)
{
    return ProjectMembers::among(Teams::available(project.handle, beside(agents, "teams")), project.members);
}

// Goes by the agents' own lists, not by the project's members, so an agent can be in one and not
// in the other.
QList<Agent> Projects::ownAgents(const Project &project, const QString &agents)
{
    QList<Agent> own = Agents::discover(agents).all();
    own.removeIf([&](const Agent &agent) { return !agent.projects.contains(project.handle); });
    return own;
}

QList<Team> Projects::ownTeams(const Project &project, const QString &agents)
{
    QList<Team> own = Teams::discover(beside(agents, "teams")).teams;
    own.removeIf([&](const Team &team) { return !team.projects.contains(project.handle); });
    return own;
}

// Those with no project but this one: an agent with "site" alone goes along with "site", one with
// "shop" and "site" stays.
QList<Agent> Projects::agentsDeleted(const Project &project, const QString &agents)
{
    QList<Agent> alone = ownAgents(project, agents);
    alone.removeIf([](const Agent &agent) { return agent.projects.size() != 1; });
    return alone;
}

QList<Team> Projects::teamsDeleted(const Project &project, const QString &agents)
{
    QList<Team> alone = ownTeams(project, agents);
    alone.removeIf([](const Team &team) { return team.projects.size() != 1; });
    return alone;
}

// The order matters. Agents and teams that have no other project must go before the lists are
// changed: once this project is out of their lists they would look independent and wouldn't be
// found.
void Projects::remove(const Project &project, const QString &agents, bool trashes, const RecordEvents &events)
{
    // Sent first, while the project and its agents are still on disk.
    events.projectGoes(project);
    for (const Agent &agent : agentsDeleted(project, agents))
        Agents::remove(agent, trashes, events);
    // Taken after the agents are deleted, so this function doesn't hold it while their removal
    // sends its events.
    const std::lock_guard lock(Frontmatter::changing);
    // Read again from disk, so the agents deleted above no longer appear and those left have
    // another project to keep.
    for (const Agent &agent : ownAgents(project, agents))
        Agents::setProjects(without(agent.projects, project), agent);
    for (const Team &team : teamsDeleted(project, agents))
        Teams::remove(team, trashes);
    for (const Team &team : ownTeams(project, agents))
        Teams::setProjects(without(team.projects, project), team);
    // Comes last and takes the record, the memory and the default files with it. A folder for
    // files that lies elsewhere isn't touched.
    Discard::item(project.ownFolder(), trashes);
}
