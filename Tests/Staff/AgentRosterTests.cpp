#include "Failing.h"
#include "Providers/Local.h"
#include "Staff/AgentRoster.h"
#include "Staff/Typed.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

struct AgentRosterTest : testing::Test {
    const QTemporaryDir folder;
    const Workspace workspace{.handle = "trial", .name = "Trial", .folder = folder.path()};
    AgentRoster roster{workspace};

    std::optional<Agent> ensureChief()
    {
        std::optional<std::optional<Agent>> chief;
        roster.ensureChief(Local::placeholder(), [&](const auto &found) { chief = found; });
        EXPECT_TRUE(QTest::qWaitFor([&] { return chief.has_value(); }));
        return chief.value_or(std::nullopt);
    }

    // The new agent's handle, or why there is none.
    QString add(const Agents::New &wanted)
    {
        QString outcome;
        roster.add(wanted, [&](std::future<Agent> added) { outcome += failure([&] { outcome = added.get().handle; }); });
        EXPECT_TRUE(QTest::qWaitFor([&] { return !outcome.isEmpty(); }));
        return outcome;
    }
};

TEST_F(AgentRosterTest, MakesOneChiefOfStaffWhoComesFirstAndStays)
{
    EXPECT_EQ(add({.name = "Ann\n\nLee", .brain = Local::placeholder()}), "ann-lee");
    const std::optional<Agent> chief = ensureChief();
    ASSERT_TRUE(chief);
    EXPECT_EQ(chief->labelWithRole(), "Pellar (@pellar) · Chief of Staff");
    EXPECT_EQ(ensureChief(), chief);
    ASSERT_EQ(roster.agents().size(), 2);
    EXPECT_EQ(roster.agents()[0], *chief);
    EXPECT_EQ(roster.agents()[1].name, "Ann Lee");

    QString refusal;
    roster.remove(*chief, [&](std::future<void> removed) { refusal = failure([&] { removed.get(); }); });
    EXPECT_TRUE(QTest::qWaitFor([&] { return !refusal.isEmpty(); }));
    EXPECT_EQ(refusal, "Pellar is the Chief of Staff, and can't be removed.");
    EXPECT_TRUE(roster.chief());
}

TEST_F(AgentRosterTest, MakesAnAgentCalledPellarTheChief)
{
    EXPECT_EQ(add({.name = "My own", .handle = " @Pellar", .brain = Local::placeholder()}), "pellar");
    const std::optional<Agent> chief = ensureChief();
    ASSERT_TRUE(chief);
    EXPECT_EQ(chief->name, "My own");
    EXPECT_EQ(add({.name = " \n ", .brain = Local::placeholder()}), "An agent needs a name.");
}

TEST(Typed, MakesHandles)
{
    EXPECT_EQ(Typed::handle("Ann  Lee!"), "ann--lee");
    EXPECT_EQ(Typed::freeHandle("Ann Lee", {"ann-lee", "ann-lee-2"}, "agent"), "ann-lee-3");
    EXPECT_EQ(Typed::freeHandle("12", {"agent"}, "agent"), "agent-2");
}
