#include "Chat/ChatWindows.h"
#include "MenuBar/ChatList.h"
#include "Platform/DataFolder.h"
#include "Sessions/Saved/SavedSession.h"
#include "Shared/Workspaces/WorkspaceChanges.h"
#include "Wait.h"

#include <gtest/gtest.h>

static void enter(const Workspace &workspace)
{
    Workspaces::open(workspace, false, DataFolder::path());
    emit WorkspaceChanges::shared().entered();
}

TEST(ChatList, LooksThroughAllChatsOfTheWorkspaceOnScreen)
{
    const Workspace before = Workspaces::shown(), office = Workspaces::create("Office", "office", "", "", DataFolder::path());
    enter(office);
    const QDateTime now = QDateTime::currentDateTimeUtc();
    for (int number = 0; number < 95; ++number)
        SessionStore().save({.info = {.id = QString::number(number),
                                 .title = number == 0 ? "Plan for the Café" : "Menu",
                                 .providerName = "local",
                                 .created = now,
                                 .updated = now.addSecs(number - 100)}});
    PanelState state;
    ChatList list;
    list.setState(&state);
    const auto count = [&] { return list.rows()->rowCount(); };
    list.refresh();
    EXPECT_TRUE(eventually([&] { return count() == 40; }));

    list.set_wanted("cafe  PLAN");
    EXPECT_TRUE(eventually([&] { return count() == 1; }));
    list.set_wanted("");
    EXPECT_TRUE(eventually([&] { return count() == 95; }));

    enter(before);
    EXPECT_EQ(count(), 0);
    QDir(office.folder).removeRecursively();
}
