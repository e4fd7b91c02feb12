#include "Chat/Chats.h"
#include "Inbox/InboxWaiting.h"
#include "Screen.h"

#include <QStyleHints>

class ToolbarInboxTest : public Chats {
protected:
    ToolbarInboxTest()
    {
        const auto run = [](const QString &, const ToolContext &) { return ToolOutput{.text = "done", .summary = "Done"}; };
        const auto request = [](const QString &input) { return PermissionRequest{.tool = "Terminal", .subject = input, .question = "Run this?"}; };
        Tools::handOver({std::make_shared<PlayedTool>("run_terminal_command", "Terminal", run, request)});
    }

    std::unique_ptr<Conversation> asking(const QString &command)
    {
        auto asking = chat();
        asking->send("run " + command);
        EXPECT_TRUE(QTest::qWaitFor([&] { return !asking->approvals()->pending().isEmpty(); }, 20000));
        return asking;
    }

    RoutineHost host{Keys{{store}}, health};
    Inbox inbox{OpenChats::shared(), host, health};
    ChiefDesk desk{inbox, [](Conversation &, const PendingApproval &, const auto &) { }};
    InboxWaiting waiting{place, inbox, desk};
};

TEST_F(ToolbarInboxTest, NeverTakesAPressForTheCardThatMovedUnderIt)
{
    const auto first = asking("make"), second = asking("ls");
    Screen screen("Inbox/ToolbarInbox",
        {{"page", "Awaiting"}, {"isShown", true}, {"inbox", QVariant::fromValue(&waiting)}}, {660, 900});
    const auto rest = [] { QTest::qWait(QGuiApplication::styleHints()->mouseDoubleClickInterval() + 20); };
    const auto cards = [&] { return waiting.items()->rows().size(); };
    ASSERT_TRUE(QTest::qWaitFor([&] { return cards() == 2; }));
    rest();

    first->answer(first->approvals()->pending()[0].id, {}); // in its chat
    ASSERT_TRUE(QTest::qWaitFor([&] { return cards() == 1; }));
    QTest::qWait(50); // until the other card has moved up
    screen.press("Allow");
    EXPECT_EQ(second->approvals()->pending().size(), 1);
    rest();
    screen.press("Allow");
    EXPECT_TRUE(second->approvals()->pending().isEmpty());
    ASSERT_TRUE(QTest::qWaitFor([&] { return cards() == 0 && waiting.archive()->cards()->rowCount() == 1; }));
    EXPECT_NE(screen.named("Nothing Is Waiting on You"), nullptr);

    screen.window.rootObject()->setProperty("page", "Archive");
    EXPECT_TRUE(QTest::qWaitFor([&] { return screen.named("You answered: Yes") != nullptr; }));
    EXPECT_TRUE(rests(*first) && rests(*second));
}
