#include "Screen.h"

TEST(HomeView, MakesRoomForALongRequestAlsoWhenItComesBackToIt)
{
    const auto art = [](const Screen &screen) { return screen.window.rootObject()->property("art").toDouble(); };
    Screen page("Home/HomeView", {}, {700, 620});
    const double before = art(page);
    page.press("Type a work request");
    page.type(QString("many words ").repeated(30));
    EXPECT_TRUE(eventually([&] { return art(page) < before - 50; }));
    const Screen later("Home/HomeView", {}, {700, 620});
    EXPECT_TRUE(eventually([&] { return art(later) == art(page); })) << art(later) << " instead of " << art(page);
    page.named("Type a work request")->setProperty("text", "");
    EXPECT_TRUE(eventually([&] { return art(page) == before; }));
}
