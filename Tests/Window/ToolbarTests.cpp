#include "Platform/DataFolder.h"
#include "Providers/Local.h"
#include "Screen.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Saved/SessionStore.h"
#include "Window/WorkspaceState.h"

#include <QTimer>

// The main window, with its toolbar on screen.
class ToolbarTest : public testing::Test {
protected:
    ToolbarTest()
    {
        screen.window.requestActivate();
        EXPECT_TRUE(shows("Settings"));
    }

    bool shows(const QString &name)
    {
        return eventually([&] { return screen.named(name) != nullptr; });
    }
    bool isKeyboardInPanel() const
    {
        for (const QQuickItem *item = screen.window.activeFocusItem(); item; item = item->parentItem())
            if (QByteArrayView(item->metaObject()->className()).startsWith("ToolbarPanelHost"))
                return true;
        return false;
    }

    Screen screen{"Window/WorkspaceView", {}, {1190, 740}};
};

TEST_F(ToolbarTest, KeepsTheKeyboardInTheOpenPanel)
{
    QQuickItem *before = screen.named("Servers");
    before->forceActiveFocus(Qt::TabFocusReason);
    QTest::keyClick(&screen.window, Qt::Key_Return);
    ASSERT_TRUE(shows("LOCAL SERVERS"));
    ASSERT_TRUE(shows("Type a work request")); // the page below comes in later, with a box that wants the keyboard
    QSet<QQuickItem *> reached;
    for (int times = 0; times < 20; ++times) {
        QTest::keyClick(&screen.window, times < 15 ? Qt::Key_Tab : Qt::Key_Backtab);
        EXPECT_TRUE(isKeyboardInPanel());
        reached.insert(screen.window.activeFocusItem());
    }
    EXPECT_GE(reached.size(), 2); // the tab and the close button, and what other tests left running
    screen.named("Type a work request")->forceActiveFocus(); // as it takes the keyboard by itself when its page comes
    EXPECT_TRUE(eventually([&] { return isKeyboardInPanel(); }));
    QTest::keyClick(&screen.window, Qt::Key_Escape);
    EXPECT_TRUE(before->property("visualFocus").toBool());
    EXPECT_TRUE(eventually([&] { return !screen.named("LOCAL SERVERS"); }));
}

TEST_F(ToolbarTest, HandsTheKeyboardToTheChatThatIsAskedFor)
{
    auto *state = screen.window.rootObject()->findChild<WorkspaceState *>();
    const Workspace bakery = Workspaces::create("Bakery", "bakery", "", "", DataFolder::path()), first = state->workspaces()->current();
    Workspaces::within(bakery, [] {
        Agents::create({.name = "Ben", .handle = "ben", .brain = Local::placeholder()}, Agents::folder());
        const QDateTime now = QDateTime::currentDateTimeUtc();
        SessionStore().save({.info = {.id = "bread",
                                 .title = "Bread",
                                 .agent = "ben",
                                 .providerName = "local",
                                 .model = "placeholder",
                                 .created = now,
                                 .updated = now}});
    });
    state->workspaces()->makeCurrent(bakery);
    // The second time the chat is there already, and the keyboard elsewhere.
    for (int times = 0; times < 2; ++times) {
        screen.named("Activity")->forceActiveFocus(Qt::TabFocusReason);
        QTest::keyClick(&screen.window, Qt::Key_Return);
        ASSERT_TRUE(shows("Bread, with Ben"));
        screen.named("Bread, with Ben")->forceActiveFocus(Qt::TabFocusReason);
        QTest::keyClick(&screen.window, Qt::Key_Return);
        EXPECT_TRUE(eventually([&] { return screen.named("Reply") && screen.named("Reply")->hasActiveFocus(); }));
    }
    const QPointer<QQuickItem> box = screen.named("Reply");
    state->workspaces()->makeCurrent(first);
    EXPECT_TRUE(eventually([&] { return !box; }));
}

TEST_F(ToolbarTest, LetsNothingLightUpBelowAnOpenPanel)
{
    ASSERT_TRUE(shows("Create Agent"));
    QQuickItem *below = screen.named("Create Agent");
    const auto isLit = [&](int step) {
        QTest::mouseMove(&screen.window, below->mapToScene({20.0 + step, 20}).toPoint());
        return QTest::qWaitFor([&] { return below->property("hovered").toBool(); }, 500);
    };
    EXPECT_TRUE(eventually([&] { return isLit(0) || isLit(1); }));
    screen.press("Settings");
    ASSERT_TRUE(shows("Quit App"));
    EXPECT_FALSE(isLit(2));
}

TEST_F(ToolbarTest, EndsTheProgramOnceTheUserIsSure)
{
    screen.press("Settings");
    ASSERT_TRUE(shows("Quit App"));
    screen.press("Quit App");
    ASSERT_TRUE(shows("Quit"));
    const QObject patience;
    QTimer::singleShot(0, [&] { screen.press("Quit"); });
    QTimer::singleShot(5000, &patience, [] { QCoreApplication::exit(1); });
    EXPECT_EQ(QCoreApplication::exec(), 0); // no loop of events would run after this test but for the program's own
}
