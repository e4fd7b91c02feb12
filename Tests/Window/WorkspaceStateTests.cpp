#include "Platform/DataFolder.h"
#include "Window/Navigation.h"

#include <QTest>
#include <gtest/gtest.h>

using Who = PersonnelChoice::Kind;

class MainWindow : public testing::Test {
protected:
    MainWindow() { navigation.setProperty("state", QVariant::fromValue(&state)); }

    WorkspaceState state;
    Navigation navigation;
};

TEST_F(MainWindow, StaysInItsPlaceWhenAnotherWorkspaceIsEntered)
{
    const Workspace studio = Workspaces::create("Studio", "studio", "", "", DataFolder::path()), first = state.workspaces()->current();
    state.set_area(SidebarArea::Personnel);
    state.personnel()->set_page(Personnel::Teams);
    state.set_sheet(WorkspaceState::Sheet::Agent);
    const QPointer<Personnel> before = state.personnel();

    state.workspaces()->makeCurrent(studio);
    EXPECT_EQ(before, nullptr);
    EXPECT_EQ(state.personnel()->workspace().handle, "studio");
    EXPECT_EQ(state.personnel()->page(), Personnel::Teams);
    EXPECT_EQ(state.area(), SidebarArea::Personnel);
    EXPECT_EQ(state.sheet(), WorkspaceState::Sheet::None);

    // Another name is no other workspace: whoever works there goes on.
    const QPointer<Personnel> same = state.personnel();
    state.workspaces()->change(studio, "Atelier", "leaf.fill");
    EXPECT_TRUE(QTest::qWaitFor([&] { return state.workspaces()->current().name == "Atelier"; }));
    EXPECT_EQ(same, state.personnel());
    state.workspaces()->makeCurrent(first);
}

TEST_F(MainWindow, GoesHomeAndBack)
{
    state.set_place(WorkspacePlace::Documents);
    state.goHome();
    EXPECT_TRUE(state.isHome() && state.canGoBack());
    state.goHome();
    EXPECT_EQ(state.place(), WorkspacePlace::Documents);
    state.goHome();
    state.set_area(SidebarArea::Projects); // leaving home in another way forgets the way back
    state.set_area(SidebarArea::Home);
    EXPECT_TRUE(state.isHome());
    EXPECT_FALSE(state.canGoBack());
}

TEST_F(MainWindow, MakesRoomForWhatAnotherWindowAsksFor)
{
    state.set_sheet(WorkspaceState::Sheet::Agent);
    Summons::shared().ask(Summons::inbox());
    navigation.answerSummons();
    EXPECT_EQ(state.sheet(), WorkspaceState::Sheet::None);
    EXPECT_EQ(state.panel(), ToolbarPanel::Inbox);

    Summons::shared().ask(Summons::made("/nowhere"));
    navigation.answerSummons();
    EXPECT_EQ(state.panel(), ToolbarPanel::None);
    EXPECT_EQ(state.place(), WorkspacePlace::Recent);
    EXPECT_EQ(state.openingMade(), "/nowhere");

    // Chats that are gone lead nowhere.
    Summons::shared().ask(Summons::session("gone"));
    navigation.answerSummons();
    QTest::qWait(50);
    EXPECT_EQ(state.area(), SidebarArea::Home);
}
