#include "Window/Sidebar/RightSidebarShowing.h"

QString RightSidebar::key() const
{
    switch (kind) {
    case Kind::None:
        return {};
    case Kind::Agent:
        return "agent " + whose;
    case Kind::Person:
        return "person " + whose;
    case Kind::Team:
        return "team " + whose;
    case Kind::Project:
        return "project " + whose;
    case Kind::Chat:
    case Kind::TeamChat:
        return "chat " + whose + '/' + chat;
    case Kind::Home:
        return "home";
    }
    return {};
}

RightSidebarShowing::RightSidebarShowing(int pause) : wanted_{.kind = RightSidebar::Kind::Home}
{
    leaving_.setSingleShot(true);
    leaving_.setInterval(pause);
    connect(&leaving_, &QTimer::timeout, this, &RightSidebarShowing::turn);
    turn();
}

// Shows the wanted page now.
void RightSidebarShowing::turn()
{
    const bool isThere = wanted_.kind != RightSidebar::Kind::None;
    set_shown(wanted_);
    set_hasColumn(isThere);
    set_isIn(isThere);
}

void RightSidebarShowing::show(const RightSidebar &wanted, bool isReduced)
{
    wanted_ = wanted;
    const bool isGone = shown().kind == RightSidebar::Kind::None;
    // While a page is on its way out, the latest wish is shown as soon as it has gone.
    if (isReduced || isGone || (isIn() && shown().kind == wanted.kind)) {
        leaving_.stop();
        turn();
        return;
    }
    set_isIn(false);
    if (wanted.kind == RightSidebar::Kind::None)
        set_hasColumn(false);
    else if (!hasColumn()) { // it was closing: the column comes back with the new page
        leaving_.stop();
        turn();
        return;
    }
    if (!leaving_.isActive())
        leaving_.start();
}
