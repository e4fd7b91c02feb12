#include "Screen.h"

#include <QEventLoop>
#include <QTimer>

// The main window, with its toolbar on screen.
class ToolbarTest : public testing::Test {
protected:
    ToolbarTest() { EXPECT_TRUE(shows("Settings")); }

    bool shows(const QString &name)
    {
        return QTest::qWaitFor([&] { return screen.named(name) != nullptr; });
    }
    QString focused() const
    {
        const QAccessibleInterface *spoken = QAccessible::queryAccessibleInterface(screen.window.activeFocusItem());
        return spoken ? spoken->text(QAccessible::Name) : QString();
    }

    Screen screen{"Window/WorkspaceView", {}, {1190, 740}};
};

TEST_F(ToolbarTest, KeepsTheKeyboardInTheOpenPanel)
{
    QQuickItem *before = screen.named("Servers");
    before->forceActiveFocus(Qt::TabFocusReason);
    QTest::keyClick(&screen.window, Qt::Key_Return);
    ASSERT_TRUE(shows("LOCAL SERVERS"));
    for (const auto &[key, name] : {std::pair(Qt::Key_Tab, "Local Servers"), {Qt::Key_Tab, "Close"},
             {Qt::Key_Tab, "Local Servers"}, {Qt::Key_Backtab, "Close"}}) {
        QTest::keyClick(&screen.window, key);
        EXPECT_EQ(focused(), name);
    }
    QTest::keyClick(&screen.window, Qt::Key_Escape);
    EXPECT_TRUE(before->property("visualFocus").toBool());
    EXPECT_TRUE(QTest::qWaitFor([&] { return !screen.named("LOCAL SERVERS"); }));
}

TEST_F(ToolbarTest, EndsTheProgramOnceTheUserIsSure)
{
    screen.press("Settings");
    ASSERT_TRUE(shows("Quit App"));
    screen.press("Quit App");
    ASSERT_TRUE(shows("Quit"));
    QEventLoop program;
    QTimer::singleShot(0, [&] { screen.press("Quit"); });
    QTimer::singleShot(5000, &program, [&] { program.exit(1); });
    EXPECT_EQ(program.exec(), 0);
}
