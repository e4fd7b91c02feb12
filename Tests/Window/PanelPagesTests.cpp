#include "AIs/Keys/KeyHealth.h"
#include "Platform/Preferences.h"
#include "Window/WorkspaceState.h"

#include <gtest/gtest.h>

TEST(PanelPages, AreThereAsLongAsTheyAreWanted)
{
    PanelPages pages;
    pages.turn(ToolbarPanel::Models, "Local AIs");
    EXPECT_EQ(pages.page(ToolbarPanel::Models), "My AIs");
    Preferences::shared().set("showsLocalModels", true);
    pages.turn(ToolbarPanel::Models, "Local AIs");
    EXPECT_EQ(pages.page(ToolbarPanel::Models), "Local AIs");
    Preferences::shared().remove("showsLocalModels");
    EXPECT_EQ(pages.page(ToolbarPanel::Models), "My AIs");

    pages.turn(ToolbarPanel::Inbox, "Archive");
    pages.enter(ToolbarPanel::Settings);
    pages.toggleTesting();
    EXPECT_EQ(pages.page(ToolbarPanel::Settings), "Testing");
    pages.enter(ToolbarPanel::None);
    EXPECT_EQ(pages.page(ToolbarPanel::Settings), "General");
    EXPECT_EQ(pages.page(ToolbarPanel::Inbox), "Archive");
}

TEST(PanelPages, LeadToARefusedKeyUnlessAnotherPageIsAskedFor)
{
    KeyHealth::shared().pretend("OpenAI", true);
    WorkspaceState window;
    window.openPanel(ToolbarPanel::Models);
    EXPECT_EQ(window.pages()->page(ToolbarPanel::Models), "Remote AIs");
    window.set_panel(ToolbarPanel::None);
    window.openPanel(ToolbarPanel::Models, "My AIs");
    EXPECT_EQ(window.pages()->page(ToolbarPanel::Models), "My AIs");
    KeyHealth::shared().pretend("OpenAI", false);
}
