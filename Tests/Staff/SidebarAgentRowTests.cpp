#include "Records/Agent.h"
#include "Screen.h"

#include <QSignalSpy>

TEST(SidebarAgentRow, TakesADoubleClickForOne)
{
    Screen screen("Staff/SidebarAgentRow", {{"agent", QVariant::fromValue(Agent{.handle = "ada", .name = "Ada"})}}, {270, 44});
    const QSignalSpy clicks(screen.window.rootObject(), SIGNAL(clicked()));
    QTest::mouseDClick(&screen.window, Qt::LeftButton, {}, {90, 20});
    EXPECT_EQ(clicks.size(), 1); // the second would let go of who was chosen
}
