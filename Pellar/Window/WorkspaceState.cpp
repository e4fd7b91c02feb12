#include "Window/WorkspaceState.h"

#include "Platform/DataFolder.h"

WorkspaceState::WorkspaceState() : workspaces_(DataFolder::path())
{
    const auto arrived = [this] {
        const bool isNowHome = isHome();
        if (isNowHome != wasHome_) {
            wasHome_ = isNowHome;
            if (!isNowHome)
                wayBack_.reset();
            set_isDockHidden(!isNowHome);
            emit isHomeChanged();
            emit wayBackChanged();
        }
        updateRight();
    };
    connect(this, &WorkspaceState::areaChanged, this, arrived);
    connect(this, &WorkspaceState::placeChanged, this, arrived);
    connect(&sidebar_, &RightSidebarSwitch::changed, this, [this] {
        updateRight();
        emit isExpandedChanged();
    });
    connect(this, &WorkspaceState::isLeftHiddenChanged, this, &WorkspaceState::isExpandedChanged);
    stages_.setSingleShot(true);
    connect(&stages_, &QTimer::timeout, this, &WorkspaceState::enter);
    updateRight();
}

void WorkspaceState::goHome()
{
    set_panel(ToolbarPanel::None);
    const auto here = std::pair(area(), place());
    if (isHome()) {
        if (const auto back = std::exchange(wayBack_, {})) {
            set_place(back->second);
            set_area(back->first);
        }
    } else {
        set_area(SidebarArea::Home);
        set_place(WorkspacePlace::Home);
        wayBack_ = here;
    }
    emit wayBackChanged();
}

void WorkspaceState::toggleExpanded()
{
    const bool isAway = !isExpanded();
    set_panel(ToolbarPanel::None);
    set_isLeftHidden(isAway);
    sidebar_.set_isHiddenWithAll(isAway);
    set_isDockHidden(isAway || !isHome());
}

void WorkspaceState::edit(const PersonnelChoice &who)
{
    set_edited(who.handle);
    set_sheet(who.kind == PersonnelChoice::Kind::Agent ? Sheet::EditAgent
            : who.kind == PersonnelChoice::Kind::Team  ? Sheet::EditTeam
                                                       : Sheet::EditHuman);
}

void WorkspaceState::editProject(const QString &handle)
{
    set_edited(handle);
    set_sheet(Sheet::EditProject);
}

void WorkspaceState::makeRoom()
{
    if (sheet() < Sheet::EditAgent)
        set_sheet(Sheet::None);
    set_panel(ToolbarPanel::None);
}

void WorkspaceState::openMade(const QString &id)
{
    set_place(WorkspacePlace::Recent);
    set_area(SidebarArea::Home);
    set_openingMade(id);
}

void WorkspaceState::enter()
{
    using namespace WorkspaceEntrance;
    if (entrance() == All)
        return;
    static constexpr int pace[] = {0, 700, 600, 700}; // how long each stage takes, in milliseconds
    set_entrance(Stage(entrance() + 1));
    stages_.start(pace[entrance()]);
}

// The sidebar that belongs to what is in the middle.
RightSidebar WorkspaceState::wantedRight() const
{
    return {.kind = isHome() ? RightSidebar::Kind::Home : RightSidebar::Kind::None};
}

void WorkspaceState::updateRight()
{
    const RightSidebar wanted = wantedRight();
    const bool isChat = wanted.kind == RightSidebar::Kind::Chat || wanted.kind == RightSidebar::Kind::TeamChat;
    if (wanted.kind == RightSidebar::Kind::None)
        sidebar_.leave();
    else
        sidebar_.enter(wanted.key(), !isChat);
    right_.show(sidebar_.isShown() ? wanted : RightSidebar(), false);
}
