#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Task.h"
#include "Providers/Local.h"
#include "Records/Person.h"
#include "Records/Team.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

class TeamRecords : public testing::Test {
protected:
    void SetUp() override
    {
        Agents::create({.name = "Anna", .handle = "anna", .brain = Local::placeholder()}, agents);
        Agents::create(
            {.name = "Chief", .handle = "chief", .brain = Local::placeholder(), .projects = {"shop"}, .isChiefOfStaff = true}, agents);
        People::create({.name = "Bob", .handle = "bob"}, people);
    }

    Team now(const Team &team) { return *Teams::named(team.handle, teams); }

    QTemporaryDir workspace;
    const QString agents = workspace.filePath("agents"), people = workspace.filePath("people"), teams = workspace.filePath("teams");
};

TEST_F(TeamRecords, ShareOneNamespaceOfHandles)
{
    Teams::create({.name = "Design", .handle = "design"}, teams);
    for (const char *taken : {"anna", "bob", "design", "Design", "@x"}) {
        EXPECT_THROW(Teams::create({.name = "New", .handle = taken}, teams), Failure) << taken;
        EXPECT_THROW(People::create({.name = "New", .handle = taken}, people), Failure) << taken;
        EXPECT_THROW(Agents::create({.name = "New", .handle = taken, .brain = Local::placeholder()}, agents), Failure) << taken;
    }
}

TEST_F(TeamRecords, AreReadAsPeopleWriteThem)
{
    Files::makeFolder(teams + "/web-2");
    Files::write(teams + "/web-2/TEAM.md",
        "---\nlead: \"@Anna\"\nmembers:\n  '@Anna': draws\n  bob: \nprojects: Site, Shop\n---\nOne.<!-- a --> Two.<!-- b\n -->\n");
    const Team team = *Teams::named("@@WEB-2", teams);
    EXPECT_EQ(team.label(), "web-2 (@web-2)");
    EXPECT_EQ(team.lead, "anna");
    EXPECT_EQ(team.members, (QList<ProjectMember>{{.handle = "anna", .part = "draws"}, {.handle = "bob"}}));
    EXPECT_EQ(team.brief, "One. Two.");
    EXPECT_EQ(team.projects, (QStringList{"site", "shop"}));
}

TEST_F(TeamRecords, KeepAllThatIsChangedAtOnce)
{
    const Team team = Teams::create({.name = "Design", .handle = "design"}, teams);
    for (int round = 0; round < 30; ++round) {
        const QString description = QString::number(round);
        Task anna([&] { Teams::addMember("anna", description, team); });
        Task bob([&] { Teams::addMember("bob", description, team); });
        Task other([&] { Teams::change(team, {.description = description}); });
        anna.get(), bob.get(), other.get();
        const Team changed = now(team);
        ASSERT_EQ(changed.members, (QList<ProjectMember>{{.handle = "anna", .part = description}, {.handle = "bob", .part = description}}));
        ASSERT_EQ(changed.description, description);
        Teams::removeMember("anna", team);
        Teams::removeMember("bob", team);
    }
}

TEST_F(TeamRecords, GainAndLoseMembersAndTheirLead)
{
    const Team team = Teams::create({.name = "Design\nlead: bob", .handle = "design"}, teams);
    EXPECT_EQ(team.name, "Design lead: bob");
    Teams::addMember("@Anna", "draws\nlead: bob", team);
    Teams::addMember("bob", "asks", team); // with the same old copy
    Teams::addMember("anna", "leads", team);
    EXPECT_EQ(now(team).members, (QList<ProjectMember>{{.handle = "anna", .part = "leads"}, {.handle = "bob", .part = "asks"}}));
    EXPECT_THROW(Teams::addMember("carl", "", team), Failure);
    EXPECT_THROW(Teams::setLead("bob", team), Failure);
    Teams::setChiefAsLead(team);
    EXPECT_EQ(now(team).lead, "chief");
    EXPECT_EQ(Teams::agents(now(team), "site", agents).size(), 1); // the chief works for the shop alone
    Teams::removeMember("chief", team);
    EXPECT_EQ(now(team).lead, "");
    Teams::setLead("anna", team);
    Agents::remove(*Agents::named("anna", agents), false);
    EXPECT_EQ(now(team).lead, "");
    Teams::removeMember("anna", team);
    Teams::removeMember("bob", team);
    EXPECT_FALSE(Files::readText(team.file)->contains("members:"));
}
