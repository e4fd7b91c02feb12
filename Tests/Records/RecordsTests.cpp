#include "FolderTest.h"
#include "Providers/Local.h"
#include "Providers/Providers.h"
#include "Records/ProjectMembership.h"
#include "Records/Routine.h"
#include "Records/Workspace.h"

// Each kind of record on its way through the program: made, changed in every field, read back, and deleted. The name holds what could
// end its line, its quotes or the comment behind it.
class Records : public FolderTest {
protected:
    // A folder that was moved to the Trash under its own name, or one with a number behind it.
    static void expectInTrash(const QString &folder, const QString &file)
    {
        EXPECT_FALSE(QFileInfo::exists(folder));
        const QDir trash(qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files");
        const QString name = QFileInfo(folder).fileName();
        const QStringList found = trash.entryList({name, name + "*"}, QDir::Dirs);
        EXPECT_TRUE(std::ranges::any_of(found, [&](const QString &item) { return trash.exists(item + '/' + file); }))
            << folder.toStdString();
    }

    const QString odd = "\"A\" --> B: #1\nlead: x", asLine = "\"A\" --> B: #1 lead: x";
    const QString agents = folder.filePath("agents"), people = folder.filePath("people"), teams = folder.filePath("teams"),
                  projects = folder.filePath("projects"), routines = folder.filePath("routines");
    const QDateTime now = QDateTime(QDate(2026, 3, 1), QTime(9, 30), Qt::UTC);
};

TEST_F(Records, OfAgents)
{
    Agent agent = Agents::create({.name = odd, .handle = "record-agent", .brain = Local::placeholder(), .instructions = "First"}, agents);
    EXPECT_EQ(agent.name, asLine);
    EXPECT_EQ(agent.instructions, "First");
    const Model brain = Providers::named("openai")->models().first();
    Agents::setBrain(brain, agent);
    Agents::setChiefOfStaff(true, agent);
    Agents::setRemote(true, agent);
    Agents::setProjects({"p", "q"}, agent);
    agent = Agents::change(agent, {.name = "Ann", .role = odd, .description = "d", .instructions = "Second"});
    const Agent expected{.handle = "record-agent",
        .name = "Ann",
        .role = asLine,
        .description = "d",
        .models = {{Agent::Purpose::Brain, brain.reference()}},
        .instructions = "Second",
        .file = agents + "/record-agent/AGENT.md",
        .projects = {"p", "q"},
        .isChiefOfStaff = true,
        .isRemote = true};
    EXPECT_EQ(agent, expected);
    EXPECT_EQ(Agents::named("record-agent", agents), expected);
    Agents::remove(agent, true);
    expectInTrash(agents + "/record-agent", "AGENT.md");
}

TEST_F(Records, OfPeople)
{
    Person person = People::create({.name = odd, .handle = "record-person", .contacts = {{"- home: ", "a@b.c"}, {"work", "-"}}}, people);
    EXPECT_EQ(person.name, asLine);
    EXPECT_EQ(person.contacts.size(), 2);
    EXPECT_EQ(person.notes, "");
    const QString id = person.id;
    person = People::change(person, {.name = "Bob", .role = odd, .description = "d", .notes = "Early", .isAskable = false});
    EXPECT_EQ(People::named("record-person", people), person);
    EXPECT_EQ(std::tuple(person.id, person.name, person.role, person.description, person.notes, person.isAskable),
        std::tuple(id, QString("Bob"), asLine, QString("d"), QString("Early"), false));
    EXPECT_EQ(person.contacts.size(), 2);
    People::remove(person, true);
    expectInTrash(people + "/record-person", "PERSON.md");
}

TEST_F(Records, OfTeamsAndProjects)
{
    Agents::create({.name = "Ann", .handle = "ann", .brain = Local::placeholder()}, agents);
    Files::write(agents + "/ann/AGENT.md", "---\nname: Ann\nmodels:\n  brain: gone/model\n---\n"); // she is a member all the same

    Team team = Teams::create({.name = odd, .handle = "record-team"}, teams);
    EXPECT_EQ(std::pair(team.name, team.brief), std::pair(asLine, QString()));
    Teams::addMember("ann", odd, team);
    Teams::setLead("ann", team);
    Teams::setProjects({"p"}, team);
    team = Teams::change(team, {.name = "Design", .description = "d", .brief = "Daily"});
    const QList<ProjectMember> members{{.handle = "ann", .part = asLine}};
    const Team expectedTeam{.handle = "record-team",
        .name = "Design",
        .description = "d",
        .lead = "ann",
        .members = members,
        .brief = "Daily",
        .projects = {"p"},
        .file = teams + "/record-team/TEAM.md"};
    EXPECT_EQ(Teams::named("record-team", teams), expectedTeam);
    EXPECT_EQ(Teams::agents(team, "", agents).size(), 1);
    Teams::remove(team, true);
    expectInTrash(teams + "/record-team", "TEAM.md");

    Project project = Projects::create({.name = odd, .handle = "record-project"}, projects);
    EXPECT_EQ(std::pair(project.name, project.brief), std::pair(asLine, QString()));
    Projects::addMember("ann", odd, project, agents);
    Projects::setLead("ann", project, agents);
    Projects::setStatus(Project::Status::Finished, project);
    project = Projects::change(project, {.name = "Shop", .description = "d", .brief = "Sell"});
    const Project expectedProject{.handle = "record-project",
        .name = "Shop",
        .description = "d",
        .members = members,
        .lead = "ann",
        .status = Project::Status::Finished,
        .brief = "Sell",
        .folder = projects + "/record-project/files",
        .file = projects + "/record-project/PROJECT.md"};
    EXPECT_EQ(Projects::named("record-project", projects), expectedProject);
    Projects::remove(project, agents, true);
    expectInTrash(projects + "/record-project", "PROJECT.md");
    EXPECT_TRUE(Agents::named("ann", agents));
}

TEST_F(Records, OfRoutines)
{
    const Routine routine = Routines::create(
        {.name = odd, .handle = "record-routine", .prompt = "x", .schedule = Schedule::read("@daily", QTimeZone("Asia/Tokyo"))}, now,
        routines);
    Routine expected = routine;
    expected.name = "Tidy";
    expected.agent = "ann";
    expected.prompt = "y\n\n- z";
    expected.schedule = Schedule::single(now.addDays(1), QTimeZone("America/Lima"));
    expected.missed = Routine::Missed::Skip;
    expected.limit = 5;
    expected.isPaused = true;
    expected.pausedBecause = odd;
    expected.project = "p";
    Routines::change(
        routine, [&](Routine &current) { current = expected; }, now);
    expected.pausedBecause = asLine;
    EXPECT_EQ(Routines::named("record-routine", routines), expected);
    Routines::remove(routine);
    expectInTrash(routine.folder, "ROUTINE.md");
}

TEST_F(Records, OfWorkspaces)
{
    Workspace workspace = Workspaces::create(odd, "record-workspace", odd, "globe", folder.path());
    EXPECT_EQ(std::tuple(workspace.name, workspace.description, workspace.symbol, workspace.brief),
        std::tuple(asLine, asLine, QString("globe"), QString()));
    Workspaces::rename(workspace, "Trial");
    Workspaces::setSymbol(workspace, "");
    workspace = *Workspaces::named("record-workspace", folder.path());
    EXPECT_EQ(std::pair(workspace.name, workspace.symbol), std::pair(QString("Trial"), QString()));
    Workspaces::remove(workspace, folder.path());
    expectInTrash(workspace.folder, "WORKSPACE.md");
}
