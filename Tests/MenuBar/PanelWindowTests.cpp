#include "MenuBar/PanelWindow.h"
#include "Wait.h"

#include <QDialog>
#include <QQuickItem>
#include <QTest>
#include <gtest/gtest.h>

TEST(PanelWindow, StaysUntilTheUserTurnsToAnotherWindow)
{
    PanelWindow panel;
    panel.open(QRect(600, 0, 20, 20));
    ASSERT_TRUE(QTest::qWaitForWindowActive(&panel));

    // As the one that chooses files.
    QDialog own;
    own.winId();
    own.windowHandle()->setTransientParent(&panel);
    own.open();
    ASSERT_TRUE(QTest::qWaitForWindowActive(own.windowHandle()));
    EXPECT_TRUE(panel.isVisible());
    own.reject();
    ASSERT_TRUE(eventually([&] { return QGuiApplication::focusWindow() == &panel; }));
    EXPECT_TRUE(panel.isVisible());

    QWindow other;
    other.show();
    other.requestActivate();
    EXPECT_TRUE(eventually([&] { return !panel.isVisible(); }));
    EXPECT_TRUE(panel.wasJustClosed());
}

TEST(PanelWindow, BeginsAChatWithWhatIsTyped)
{
    PanelWindow panel;
    for (int times = 0; times < 2; ++times) { // it keeps its tab, but not the keyboard's place
        panel.open(QRect(600, 0, 20, 20));
        ASSERT_TRUE(QTest::qWaitForWindowActive(&panel));
        ASSERT_TRUE(panel.activeFocusItem());
        EXPECT_EQ(panel.activeFocusItem()->property("placeholder"), "Start a chat");
        QTest::keyClick(&panel, Qt::Key_Tab);
        panel.dismiss();
    }
}
