#include "Asked.h"
#include "FolderTest.h"
#include "Settings/PermissionDesk.h"
#include "Wait.h"

class PermissionDeskTest : public FolderTest { };

TEST_F(PermissionDeskTest, ChangesOneWorkspaceAndSaysWhyItCannot)
{
    PermissionDesk desk;
    desk.setWorkspace({.handle = "shop", .folder = folder.path()});
    EXPECT_TRUE(desk.needsConfirming("bypass"));
    EXPECT_FALSE(desk.needsConfirming("dontAsk"));
    ASSERT_TRUE(eventually([&] { return desk.isRead(); }));
    const Asked mode([&](Outcome *outcome) { desk.setMode("bypass", outcome); });
    EXPECT_TRUE(eventually([&] { return !desk.needsConfirming("bypass"); }));
    const Asked rule([&](Outcome *outcome) { desk.addRule("Terminal(make)", "allow", outcome); });
    EXPECT_TRUE(eventually([&] { return desk.rules()["allow"].toStringList() == QStringList("Terminal(make)"); }));

    write("permissions.json", "{");
    desk.refresh();
    EXPECT_TRUE(eventually([&] { return !desk.trouble().isEmpty(); }));
    EXPECT_EQ(desk.mode(), "bypass"); // what was read before stays
    const Asked failing([&](Outcome *outcome) { desk.removeRule("Terminal(make)", "allow", outcome); });
    EXPECT_NE(failing.trouble, "");
}
