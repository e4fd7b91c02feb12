#include "Shared/Summons.h"

#include <QSignalSpy>
#include <gtest/gtest.h>

TEST(Summons, HoldTheLatestRequestUntilItIsTaken)
{
    Summons summons;
    const QSignalSpy asked(&summons, &Summons::askedChanged);
    summons.ask({.kind = Summon::Kind::Project, .text = "cafe"});
    for (int time = 0; time < 2; ++time)
        summons.ask({.kind = Summon::Kind::One, .who = PersonnelChoice{PersonnelChoice::Kind::Agent, "ada"}});
    EXPECT_EQ(asked.size(), 3);
    const std::optional<Summon> wanted = summons.take();
    ASSERT_TRUE(wanted);
    EXPECT_EQ(wanted->who->handle, "ada");
    EXPECT_FALSE(summons.take());
    EXPECT_EQ(summons.asked(), 3);
}
