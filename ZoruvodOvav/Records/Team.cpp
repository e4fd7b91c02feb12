/*
 * Turns a team's folder with its TEAM.md into a Team and writes changes back into that file.
 * Reading goes through read(), for one folder or for all of them, and the lists for a project or a
 * member are filtered from a fresh discovery. Changes to members and lead hold
 * Frontmatter::changing, read the file again, check the request against that state and then set a
 * single setting. The Team that a caller passes in mainly says which file is meant, and it isn't
 * updated.
 */
#include "Records/Team.h"

#include "Formats/Discard.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Records/Person.h"
#include "Records/RecordFile.h"
#include "Records/Workspace.h"

#include <QFileInfo>

QString Teams::folder()
{
    return Workspaces::current().folder + "/teams";
}

// The folder's own name is the handle, and it is checked before the file is opened. The workspace
// for the lead lookup is two levels up: "/ws/teams/ops" gives "/ws". A missing projects setting
// becomes an empty list, which makes the team independent.
Team Teams::read(const QString &folder)
{
    const QString handle = QFileInfo(folder).fileName(), file = folder + "/TEAM.md";
    if (!Agents::isValid(handle))
        throw Failure("@" + handle + ": a team's handle needs lowercase letters, numbers and single hyphens.");
    const std::optional<Frontmatter> record = RecordFile::read(file);
    if (!record)
        throw Failure("@" + handle + ": TEAM.md can't be read, or has no frontmatter (the --- block with its settings).");
    const QList<ProjectMember> members = ProjectMembers::read(*record, "members");
    Team team{.handle = handle,
        .name = record->text("name"),
        .description = record->text("description"),
        .lead = ProjectMembers::lead(*record, members, folder.section('/', 0, -3)),
        .members = members,
        .brief = RecordFile::withoutComments(record->body),
        .projects = record->names("projects").value_or(QStringList()),
        .file = file};
    // A team without a name goes by its handle, so that labels and messages have something to
    // show.
    if (team.name.isEmpty())
        team.name = handle;
    return team;
}

TeamCatalog Teams::discover(const QString &folder)
{
    TeamCatalog catalog;
    catalog.teams = RecordFile::all(folder, "TEAM.md", read, catalog.problems);
    return catalog;
}

std::optional<Team> Teams::named(const QString &handle, const QString &folder)
{
    return RecordFile::named(RecordFile::handleIn(handle), folder, read);
}

// An empty project keeps the teams that serve none. A team with the projects "alpha, beta" is kept
// for "alpha" and dropped for "gamma" or an empty handle.
QList<Team> Teams::available(const QString &project, const QString &folder)
{
    QList<Team> teams = discover(folder).teams;
    teams.removeIf([&](const Team &team) { return !team.isAvailable(project); });
    return teams;
}

QList<Team> Teams::having(const QString &member, const QString &folder)
{
    QList<Team> teams = discover(folder).teams;
    teams.removeIf([&](const Team &team) { return !team.member(member); });
    return teams;
}

// Unlike in available(), an empty project means no filter here: all of the team's agents come
// back, also those tied to some project.
QList<Participant<Agent>> Teams::agents(const Team &team, const QString &project, const QString &agentsFolder)
{
    QList<Agent> agents = Agents::discover(agentsFolder).all();
    agents.removeIf([&](const Agent &agent) { return !project.isEmpty() && !agent.isAvailable(project); });
    return ProjectMembers::among(agents, team.members);
}

// All checks come before the first write, so a refused handle leaves nothing on the disk. The
// workspace is the parent of the teams' folder, "/ws" for "/ws/teams", and agents and people are
// looked up there because the three kinds share one space of handles.
Team Teams::create(const New &wanted, const QString &folder)
{
    const QString mention = "@" + wanted.handle, own = folder + '/' + wanted.handle, workspace = QFileInfo(folder).path();
    if (!Agents::isValid(wanted.handle))
        throw Failure(mention + " can't be a handle: use lowercase letters, numbers and single hyphens.");
    // The record counts, not the folder: a folder of that name without a TEAM.md doesn't stop the
    // creation.
    if (QFileInfo::exists(own + "/TEAM.md"))
        throw Failure("There's already a team called " + mention + ".");
    if (QFileInfo::exists(workspace + "/agents/" + wanted.handle + "/AGENT.md") ||
        QFileInfo::exists(workspace + "/people/" + wanted.handle + "/PERSON.md"))
        throw Failure(mention + " is an agent's or a person's handle: a team needs another.");

    QStringList lines{"---"};
    lines += Frontmatter::line("name", wanted.name);
    lines += Frontmatter::line("description", wanted.description);
    if (!wanted.projects.isEmpty())
        lines += Frontmatter::line("projects", wanted.projects.join(", "));
    lines += "---";
    lines += RecordFile::hint({
        "How the " + Frontmatter::oneLine(wanted.name) + " team works goes here: what it's responsible for, its standards, how its",
        "members hand work to each other. It's added to its members' instructions when they work",
        "as part of the team. This comment isn't.",
    });
    Files::makeFolder(own);
    Files::write(own + "/TEAM.md", lines.join('\n').toUtf8());
    // Reading the new file back gives the caller the same Team that a later discovery finds, with
    // the handle as its name if none was given.
    return read(own);
}

Team Teams::change(const Team &team, const Change &change)
{
    Frontmatter::change({{"name", change.name}, {"description", change.description}}, change.brief, team.file);
    return read(QFileInfo(team.file).path());
}

// The whole folder goes, not just TEAM.md.
void Teams::remove(const Team &team, bool trashes)
{
    Discard::item(QFileInfo(team.file).path(), trashes);
}

// Three levels up from the record: "/ws/teams/ops/TEAM.md" gives "/ws", where agents and people
// are looked up.
static QString workspaceOf(const Team &team)
{
    return team.file.section('/', 0, -4);
}

void Teams::addMember(const QString &handle, const QString &part, const Team &team)
{
    // Held from the reading to the writing. Otherwise two changes could start from the same list,
    // and the later one would drop what the earlier one added.
    const std::lock_guard lock(Frontmatter::changing);
    const QString wanted = RecordFile::handleIn(handle), workspace = workspaceOf(team);
    if (!Agents::named(wanted, workspace + "/agents") && !People::named(wanted, workspace + "/people"))
        throw Failure("There's no agent or person called @" + wanted + ".");
    const QList<ProjectMember> members = ProjectMembers::with(RecordFile::current(team, read).members, {.handle = wanted, .part = part});
    Frontmatter::set("members", ProjectMembers::lines(members), team.file);
}

void Teams::removeMember(const QString &handle, const Team &team)
{
    // setLead takes this lock again on the same thread, so it has to be a recursive one.
    const std::lock_guard lock(Frontmatter::changing);
    const QString wanted = RecordFile::handleIn(handle);
    const Team now = RecordFile::current(team, read);
    if (!now.member(wanted))
        throw Failure("@" + wanted + " isn't on the " + now.name + " team.");
    Frontmatter::set("members", ProjectMembers::lines(ProjectMembers::without(now.members, wanted)), team.file);
    // The lead must be a member, so a lead who leaves the team gives up that role too. This
    // compares with the lead as it was read before the members were written.
    if (now.lead == wanted)
        setLead({}, now);
}

void Teams::setLead(const std::optional<QString> &handle, const Team &team)
{
    const std::lock_guard lock(Frontmatter::changing);
    if (!handle)
        return Frontmatter::set("lead", {}, team.file);
    const QString wanted = RecordFile::handleIn(*handle);
    const Team now = RecordFile::current(team, read);
    // Being a member isn't enough, as members can be people too: the lead has to be found among
    // the workspace's agents.
    if (!now.member(wanted) || !Agents::named(wanted, workspaceOf(team) + "/agents"))
        throw Failure("@" + wanted + " isn't an agent on the " + now.name + " team: add it first, then make it the lead.");
    Frontmatter::set("lead", Frontmatter::line("lead", wanted), team.file);
}

void Teams::setChiefAsLead(const Team &team)
{
    const std::lock_guard lock(Frontmatter::changing);
    const QList<Agent> agents = Agents::discover(workspaceOf(team) + "/agents").all();
    const auto chief = std::ranges::find_if(agents, &Agent::isChiefOfStaff);
    if (chief == agents.end())
        throw Failure("This workspace has no Chief of Staff to lead the " + team.name + " team.");
    // Membership comes first, because setLead refuses anyone who isn't on the team. A chief who is
    // already a member isn't added again, which would replace the part they have.
    if (!RecordFile::current(team, read).member(chief->handle))
        addMember(chief->handle, "leads the team until someone else does", team);
    setLead(chief->handle, team);
}

void Teams::setProjects(const QStringList &projects, const Team &team)
{
    // Without projects no line is passed at all, rather than a projects setting with an empty
    // value.
    Frontmatter::set("projects", projects.isEmpty() ? QStringList() : Frontmatter::line("projects", projects.join(", ")), team.file);
}
