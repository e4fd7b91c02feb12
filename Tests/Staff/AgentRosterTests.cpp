#include "Asked.h"
#include "Knowledge/KnowledgeAccess.h"
#include "Platform/Files.h"
#include "Providers/AddedModels.h"
#include "Providers/Local.h"
#include "Providers/Providers.h"
#include "Records/ProjectMembership.h"
#include "Staff/AgentRoster.h"
#include "Staff/Typed.h"
#include "Wait.h"

#include <QTemporaryDir>

struct AgentRosterTest : testing::Test {
    const QTemporaryDir folder;
    const Workspace workspace{.handle = "trial", .name = "Trial", .folder = folder.path()};
    AgentRoster roster{workspace};

    std::optional<Agent> ensureChief(const Model &brain = Local::placeholder())
    {
        std::optional<std::optional<Agent>> chief;
        roster.ensureChief(brain, [&](const auto &found) { chief = found; });
        EXPECT_TRUE(eventually([&] { return chief.has_value(); }));
        return chief.value_or(std::nullopt);
    }

    // The new agent's handle, or why there is none.
    QString add(const QString &name, const QString &handle = {})
    {
        const Asked added([&](Outcome *outcome) { roster.add(name, handle, "Writer", "", "", Local::placeholder(), outcome); });
        return added.trouble.isEmpty() ? added.result.value<Agent>().handle : added.trouble;
    }
};

TEST_F(AgentRosterTest, MakesOneChiefOfStaffWhoComesFirstAndStays)
{
    EXPECT_EQ(add("Ann\n\nLee"), "ann-lee");
    const std::optional<Agent> chief = ensureChief();
    ASSERT_TRUE(chief);
    EXPECT_EQ(chief->labelWithRole(), "Pellar (@pellar) · Chief of Staff");
    EXPECT_EQ(ensureChief(), chief);
    ASSERT_EQ(roster.agents().size(), 2);
    EXPECT_EQ(roster.agents()[0], *chief);
    EXPECT_EQ(roster.agents()[1].name, "Ann Lee");

    const Asked removal([&](Outcome *outcome) { roster.remove(*chief, outcome); });
    EXPECT_EQ(removal.trouble, "Pellar is the Chief of Staff, and can't be removed.");
    EXPECT_TRUE(roster.chief());
}

TEST_F(AgentRosterTest, GivesAgentsARealModelOnceThereIsOne)
{
    const Model real = *Providers::model("anthropic");
    EXPECT_EQ(ensureChief()->brain(), Local::placeholder());
    EXPECT_EQ(add("Bo"), "bo");
    EXPECT_EQ(ensureChief(real)->brain(), real);
    EXPECT_TRUE(eventually([&] { return roster.agent("bo")->brain() == real; }));
    const Model other = *Providers::model("openai");
    EXPECT_EQ(ensureChief(other)->brain(), real); // that was the user's choice
    AddedModels::add({.provider = other.provider, .id = other.id});
    EXPECT_EQ(ensureChief(other)->brain()->reference(), other.reference()); // whose key was removed, and its models with it
    AddedModels::removeAll(other.provider);
}

TEST_F(AgentRosterTest, MakesTheChiefAnewWhereItsRecordIsMissingOrDamaged)
{
    const QString chief = folder.filePath("agents/pellar"), record = chief + "/AGENT.md";
    Files::makeFolder(chief + "/memory"); // all that a full disk left
    EXPECT_TRUE(ensureChief());
    for (const QByteArray &damaged : {QByteArray(), QByteArray("---\nname: Pel")}) {
        Files::write(record, damaged);
        const std::optional<Agent> anew = ensureChief();
        ASSERT_TRUE(anew);
        EXPECT_EQ(anew->role, "Chief of Staff");
    }
    EXPECT_EQ(Files::read(chief + "/AGENT unreadable 2.md"), "---\nname: Pel");
    EXPECT_TRUE(QFileInfo::exists(chief + "/memory"));
}

TEST_F(AgentRosterTest, GivesANewAgentNothingOfAnEarlierOne)
{
    const QString file = folder.filePath("knowledge.json");
    Files::write(file, R"({"attachments": [{"bundle": "health", "to": "@ann", "access": "write"},
        {"bundle": "health", "to": "@bo", "access": "read"}]})");
    const auto [team, project] = Workspaces::within(workspace, [&] {
        const Agent earlier = Agents::create({.name = "Ann", .handle = "ann", .brain = Local::placeholder()}, Agents::folder());
        const Team team = Teams::create({.name = "Design", .handle = "design"}, Teams::folder());
        const Project project = Projects::create({.name = "Site", .handle = "site"}, Projects::folder());
        Teams::addMember("ann", {}, team);
        Teams::setLead("ann", team);
        Projects::addMember("ann", {}, project, Agents::folder());
        Projects::setLead("ann", project, Agents::folder());
        Agents::remove(earlier, false);
        return std::pair(team, project);
    });
    EXPECT_EQ(add("Ann"), "ann");
    EXPECT_EQ(Knowledge::attachments(file), QList<Knowledge::Attachment>({{"health", "@bo"}}));
    const Team left = Teams::read(team.file.section('/', 0, -2));
    EXPECT_TRUE(left.lead.isEmpty() && left.members.isEmpty());
    const Project site = Projects::read(project.ownFolder());
    EXPECT_TRUE(site.lead.isEmpty() && site.members.isEmpty());
}

TEST_F(AgentRosterTest, MakesAnAgentCalledPellarTheChief)
{
    EXPECT_EQ(add("My own", " @Pellar"), "pellar");
    const std::optional<Agent> chief = ensureChief();
    ASSERT_TRUE(chief);
    EXPECT_EQ(chief->name, "My own");
    EXPECT_EQ(add(" \n "), "An agent needs a name.");
}

TEST_F(AgentRosterTest, WritesOnlyWhatTheUserChanged)
{
    add("Ann");
    const Agent known = roster.agents().first();
    Workspaces::within(workspace, [&] { Agents::change(known, {.role = "Editor", .instructions = "Be brief."}); });
    const Asked change(
        [&](Outcome *outcome) { roster.change(known, "Anna", known.role, "Edits.", known.instructions, Local::placeholder(), outcome); });
    EXPECT_EQ(change.trouble, "");
    const Agent now = roster.agents().first();
    EXPECT_EQ((QStringList{now.name, now.role, now.description, now.instructions}), QStringList({"Anna", "Editor", "Edits.", "Be brief."}));
    EXPECT_EQ(change.result.value<Agent>(), now);
}

TEST(Typed, MakesHandles)
{
    EXPECT_EQ(Typed::handle("Ann  Lee!"), "ann--lee");
    EXPECT_EQ(Typed::freeHandle("Ann Lee", {"ann-lee", "ann-lee-2"}, "agent"), "ann-lee-3");
    EXPECT_EQ(Typed::freeHandle("12", {"agent"}, "agent"), "agent-2");
    EXPECT_EQ(
        Typed::freeHandle("Customer support specialist A", {"customer-support-specialist-a"}, "agent"), "customer-support-specialist-2");
}
