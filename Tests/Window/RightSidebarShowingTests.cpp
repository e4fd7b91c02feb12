#include "Wait.h"
#include "Window/Sidebar/RightSidebarShowing.h"

#include <gtest/gtest.h>

using Kind = RightSidebar::Kind;

static std::string seen(const RightSidebarShowing &right)
{
    const std::string page = right.shown().key().toStdString();
    return (right.hasColumn() ? "[" : "") + page + (right.isIn() ? "" : " leaving") + (right.hasColumn() ? "]" : "");
}

TEST(RightSidebarShowing, LetsOnePageGoBeforeTheNextOfAnotherKindComes)
{
    RightSidebarShowing right(20);
    const RightSidebar ada{.kind = Kind::Agent, .whose = "ada"}, rex{.kind = Kind::Agent, .whose = "rex"};
    const RightSidebar rae{.kind = Kind::Person, .whose = "rae"}, team{.kind = Kind::Team, .whose = "design"};
    EXPECT_EQ(seen(right), "[home]");
    right.show(ada, true);
    EXPECT_EQ(seen(right), "[agent ada]");
    right.show(rex, false); // of the same kind
    EXPECT_EQ(seen(right), "[agent rex]");

    right.show(rae, false);
    EXPECT_EQ(seen(right), "[agent rex leaving]");
    right.show(team, false); // the latest wish counts
    EXPECT_TRUE(eventually([&] { return seen(right) == "[team design]"; }));

    right.show({}, false);
    EXPECT_EQ(seen(right), "team design leaving");
    right.show(ada, false); // comes back before it has gone
    EXPECT_EQ(seen(right), "[agent ada]");
    right.show({}, false);
    EXPECT_TRUE(eventually([&] { return right.shown().kind == Kind::None; }));
}
