#include "Shared/Summons.h"

#include <QSignalSpy>
#include <gtest/gtest.h>

TEST(Summons, HoldTheLatestRequestUntilItIsTaken)
{
    Summons &summons = Summons::shared();
    const int before = summons.asked();
    const QSignalSpy asked(&summons, &Summons::askedChanged);
    summons.ask(Summons::project("cafe"));
    for (int time = 0; time < 2; ++time)
        summons.ask(Summons::agent("ada"));
    EXPECT_EQ(asked.size(), 3);
    const std::optional<Summon> wanted = summons.take();
    ASSERT_TRUE(wanted);
    EXPECT_EQ(wanted->who->handle, "ada");
    EXPECT_FALSE(summons.take());
    EXPECT_EQ(summons.asked(), before + 3);
}
