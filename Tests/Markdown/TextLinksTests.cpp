#include "Screen.h"

TEST(TextLinks, AreReachedAndOpenedByKeyboard)
{
    Screen screen(R"(import QtQuick; import Pellar.Kit; import Pellar.Markdown
        Column {
            id: all
            property string followed
            width: 400
            ReplyText {
                width: 400
                text: "See [the **first**](one) or [the second](two).\n\nNothing here.\n\n| In a table |\n| --- |\n| [the third](three) |"
                follow: link => { all.followed += link + " " }
            }
            PushButton { text: "After" }
        })");
    ASSERT_TRUE(eventually([&] { return screen.named("After")->y() > 0; }));
    const auto followed = [&] { return screen.window.rootObject()->property("followed").toString(); };
    for (int link = 0; link < 3; ++link) {
        QTest::keyClick(&screen.window, Qt::Key_Tab);
        QTest::keyClick(&screen.window, Qt::Key_Return);
    }
    EXPECT_EQ(followed(), "one two three ");
    QTest::keyClick(&screen.window, Qt::Key_Tab);
    EXPECT_EQ(screen.window.activeFocusItem(), screen.named("After"));
    for (int link = 0; link < 3; ++link)
        QTest::keyClick(&screen.window, Qt::Key_Backtab);
    QTest::keyClick(&screen.window, Qt::Key_Return);
    EXPECT_EQ(followed(), "one two three one ");
}

TEST(TextLinks, TellWhereTheyLead)
{
    Screen screen(R"(import Pellar.Markdown
        ReplyText { text: "[https://bank.example](https://thief.example/login) is yours" })");
    ASSERT_TRUE(eventually([&] { return screen.window.rootObject()->height() > 0; }));
    QTest::mouseMove(&screen.window, {200, 10});
    QTest::mouseMove(&screen.window, {30, 10});
    EXPECT_TRUE(eventually([&] { return screen.named("https://thief.example/login"); }));
}
