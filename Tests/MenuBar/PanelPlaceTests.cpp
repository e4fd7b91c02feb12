#include "MenuBar/PanelPlace.h"

#include <gtest/gtest.h>

TEST(PanelPlace, PointsAtTheItemAndKeepsOffTheBars)
{
    const QRect first(0, 0, 1300, 800), second(1300, 0, 1000, 700);
    const QRect belowBar(0, 30, 1300, 770), aboveBar(0, 0, 1300, 770);
    const struct {
        const char *item;
        QRect at, screen, room;
        PanelPlace place;
    } cases[]{
        {"in the middle of a bar", {600, 4, 24, 22}, first, belowBar, {{432, 31}, 0}},
        {"at its end", {1270, 4, 22, 22}, first, belowBar, {{932, 31}, 169}},
        {"on a bar at the lower edge", {1270, 774, 22, 22}, first, aboveBar, {{932, 258}, 169, true}},
        {"at the start of a second screen", {1302, 0, 20, 20}, second, {1300, 20, 1000, 680}, {{1308, 21}, -176}},
        {"on a bar at the side", {1275, 780, 20, 20}, first, {0, 0, 1270, 800}, {{902, 289}}},
    };
    for (const auto &[item, at, screen, room, place] : cases)
        EXPECT_EQ(PanelPlace::at(at, screen, room), place) << item;
}
