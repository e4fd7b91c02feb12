#include "Hub/CommsHub.h"
#include "Screen.h"
#include "Sessions/Sessions.h"

using CommsHubTest = Sessions;

TEST_F(CommsHubTest, OpensAndClosesTheChatWithAnAgent)
{
    CommsHub hub(place);
    Screen screen("Hub/CommsView", {{"hub", QVariant::fromValue(&hub)}}, {1100, 700});
    const auto isThere = [&](const char *name) { return eventually([&] { return screen.named(name) != nullptr; }); };
    ASSERT_TRUE(isThere("Ada"));
    EXPECT_TRUE(isThere("1 agent"));
    screen.press("Ada");
    ASSERT_TRUE(isThere("Close the chat with Ada"));
    screen.type("half written");
    screen.press("Ada"); // the chosen one again
    ASSERT_TRUE(isThere("Communications"));
    screen.press("Ada");
    EXPECT_TRUE(isThere("half written"));
}
