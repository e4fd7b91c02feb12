#include "Failing.h"
#include "Platform/Files.h"
#include "Providers/Local.h"
#include "Records/ProjectMembership.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

class ProjectRecords : public testing::Test {
protected:
    Agent agent(const QString &handle, const QStringList &belongingTo = {})
    {
        return Agents::create({.name = handle, .handle = handle, .brain = Local::placeholder(), .projects = belongingTo}, agents);
    }

    Project project(const QString &handle) { return Projects::create({.name = handle.toUpper(), .handle = handle}, projects); }
    Project now(const Project &project) { return Projects::read(project.ownFolder()); }

    QTemporaryDir workspace;
    const QString agents = workspace.filePath("agents"), projects = workspace.filePath("projects");
};

TEST_F(ProjectRecords, AreReadAsPeopleWriteThem)
{
    agent("rex");
    Files::makeFolder(projects + "/site");
    Files::write(projects + "/site/PROJECT.md",
        "---\nstatus: Finished\nlead: '@Rex'\nteam:\n  \"@Rex\": front\n  ada: back\nfolder: ~/site\n---\nShip it.<!-- a -->\n<!--\nb -->");
    const Project site = *Projects::named("::SITE", projects);
    EXPECT_EQ(site.name, "site");
    EXPECT_EQ(site.status, Project::Status::Finished);
    EXPECT_EQ(site.lead, "rex");
    EXPECT_EQ(site.members, (QList<ProjectMember>{{.handle = "ada", .part = "back"}, {.handle = "rex", .part = "front"}}));
    EXPECT_EQ(site.brief, "Ship it.");
    EXPECT_EQ(site.folder, QDir::homePath() + "/site");
    EXPECT_FALSE(site.keepsItsFiles());
    EXPECT_EQ(Projects::named("@site", projects), std::nullopt);
}

TEST_F(ProjectRecords, AreMadeAndChanged)
{
    int made = 0;
    RecordEvents events;
    events.projectMade = [&](const Project &project) { made += QFile::exists(project.file); };
    const Project site =
        Projects::create({.name = "Site", .handle = "site", .description = "A\nstatus: planned", .members = {"@Rex", "", "@@ada\nlead: x"}},
            projects, events);
    EXPECT_EQ(made, 1);
    EXPECT_TRUE(Files::readText(site.file)->startsWith("---\nname: Site\ndescription: \"A status: planned\"\nmembers:\n  rex: \n  \"ada "
                                                       "lead x\": \n---\n\n<!--\nSite's brief goes here: "));
    EXPECT_EQ(site.status, Project::Status::Active);
    EXPECT_EQ(site.brief, "");
    EXPECT_TRUE(site.keepsItsFiles());
    EXPECT_TRUE(QFileInfo(site.memoryFolder()).isDir());
    EXPECT_EQ(Projects::setStatus(Project::Status::Finished, site).status, Project::Status::Finished);
    Projects::setStatus(Project::Status::Active, site);
    EXPECT_EQ(Projects::change(site, {.brief = ""}).brief, "");
    EXPECT_TRUE(Files::readText(site.file)->endsWith("  \"ada lead x\": \n---\n"));
}

TEST_F(ProjectRecords, MakeNoFolderAnewThatTheUserHasRenamed)
{
    const QString files = workspace.filePath("mine");
    Projects::create({.name = "Site", .handle = "site", .files = files}, projects);
    ASSERT_TRUE(QDir().rename(files, files + " 2027"));
    EXPECT_EQ(Projects::named("site", projects)->folder, files);
    EXPECT_FALSE(QFileInfo::exists(files));
}

TEST_F(ProjectRecords, TakeOnlyMembersThatMayWorkThere)
{
    agent("ada");
    agent("rex", {"shop"});
    People::create({.name = "Bob", .handle = "bob"}, workspace.filePath("people"));
    const Team team = Teams::create({.name = "Design", .handle = "design", .projects = {"shop"}}, workspace.filePath("teams"));
    const Project site = project("site");
    EXPECT_EQ(failure([&] { Projects::addMember("rex", "", site, agents); }),
        "@rex belongs to shop: chain it to SITE too, or free it, to have it on this project.");
    EXPECT_EQ(failure([&] { Projects::addMember("design", "", site, agents); }),
        "The Design team belongs to shop: chain it to SITE too, or free it, to have it on this project.");
    Projects::addMember("ada", "back", site, agents);
    Projects::addMember("@BOB", "pays", site, agents);
    EXPECT_EQ(Projects::chain("rex", site, agents).projects, (QStringList{"shop", "site"}));
    for (const auto &[project, isThere] : {std::pair("site", true), {"other", false}, {"", false}})
        EXPECT_EQ(std::ranges::count(Agents::available(project, agents), "rex", &Agent::handle), isThere) << project;
    Projects::chain(team, site);
    EXPECT_EQ(now(site).members.size(), 4);
    EXPECT_EQ(Projects::memberAgents(now(site), agents).size(), 2);
    EXPECT_EQ(Projects::memberPeople(now(site), agents).first().part, "pays");
    EXPECT_EQ(Projects::memberTeams(now(site), agents).first().who.projects, (QStringList{"shop", "site"}));

    EXPECT_EQ(failure([&] { Projects::setLead("bob", site, agents); }),
        "@bob isn't an agent among SITE's members: add it first, then make it the lead.");
    Projects::setLead("@Rex", site, agents);
    EXPECT_EQ(now(site).lead, "rex");
    Agents::setProjects({"shop"}, *Agents::named("rex", agents));
    EXPECT_EQ(now(site).lead, ""); // it works elsewhere: without a lead others may plan
    Agents::setProjects({"shop", "site"}, *Agents::named("rex", agents));
    Projects::removeMember("rex", site, agents);
    EXPECT_EQ(now(site).lead, "");
    EXPECT_FALSE(Files::readText(site.file)->contains("lead"));
    EXPECT_EQ(Agents::named("rex", agents)->projects, QStringList{"shop"});
    EXPECT_EQ(failure([&] { Projects::chain("bob", site, agents); }), "@bob is a person, and this is for agents.");
    EXPECT_TRUE(Projects::free("rex", agents).isIndependent());
    EXPECT_EQ(failure([&] { Projects::free("rex", agents); }), "@rex is independent already: it belongs to no project.");
}

TEST_F(ProjectRecords, TakeWithThemWhatBelongsToThemAlone)
{
    const Project site = project("site");
    const Agent alone = agent("alone", {"site"});
    agent("shared", {"shop", "site"});
    agent("free");
    Projects::addMember("alone", "", site, agents);
    Agents::setBrain({.provider = "gone", .id = "model"}, alone); // it belongs there all the same
    EXPECT_EQ(failure([&] { Projects::removeMember("alone", site, agents); }),
        "@alone belongs only to SITE. Free it first to keep it as an independent agent, or delete it.");
    const QString teams = workspace.filePath("teams");
    Teams::create({.name = "Design", .handle = "design", .projects = {"site"}}, teams);
    Teams::create({.name = "Print", .handle = "print", .projects = {"shop", "site"}}, teams);
    QStringList gone;
    RecordEvents events;
    events.agentGoes = [&](const Agent &agent) { gone.append(agent.handle); };
    events.projectGoes = [&](const Project &project) { gone.append(project.reference()); };
    Projects::remove(site, agents, false, events);
    EXPECT_EQ(gone, (QStringList{"::site", "alone"}));
    EXPECT_EQ(Agents::discover(agents).agents.size(), 2);
    EXPECT_EQ(Agents::named("shared", agents)->projects, QStringList{"shop"});
    ASSERT_EQ(Teams::discover(teams).teams.size(), 1);
    EXPECT_EQ(Teams::named("print", teams)->projects, QStringList{"shop"});
    EXPECT_FALSE(QFile::exists(site.ownFolder()));
}
