#include "Hub/CommsList.h"
#include "Sessions/Sessions.h"

#include <QTest>

class CommsListTest : public Sessions {
protected:
    void refresh()
    {
        const QDateTime before = list.now();
        QTest::qWait(5); // or it would be the same time
        list.refresh();
        EXPECT_TRUE(eventually([&] { return list.now() > before; }));
    }
    const CommsContact &first() { return list.rows()->rows().first(); }

    ChatSeen seen;
    CommsList list{place, seen};
};

TEST_F(CommsListTest, MarksAChatWithSomethingNewUntilItIsLookedAt)
{
    refresh();
    ASSERT_EQ(list.rows()->rowCount(), 1);
    EXPECT_EQ(first().said, "");
    EXPECT_FALSE(first().isWaiting);

    waitForTheNextSecond();
    awaited([&] { mainChat()->send({"Hello\nthere"}, ignore); });
    refresh();
    EXPECT_TRUE(first().said.size() > 10 && !first().said.startsWith("You: ")) << first().said.toStdString();
    EXPECT_TRUE(first().isWaiting);
    seen.watch("main/ada", place, true);
    refresh();
    EXPECT_FALSE(first().isWaiting);
    seen.watch("main/ada", place, false);
    seen.look("main/ada", place);
    EXPECT_FALSE(first().isWaiting); // at once
    list.set_filter(CommsList::Active);
    EXPECT_EQ(list.rows()->rowCount(), 1);
    list.set_now(list.now().addSecs(3700));
    EXPECT_EQ(list.rows()->rowCount(), 0);
}
