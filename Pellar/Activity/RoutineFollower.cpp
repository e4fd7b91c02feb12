#include "Activity/RoutineFollower.h"

#include "Shared/Workspaces/OfWorkspace.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

RoutineFollower::RoutineFollower(QObject *parent) : RoutineFollower(ofWorkspace<RoutineRoster>(Workspaces::shown()), parent)
{
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::entered, this, [this] { setWorkspace(bound_); });
}

RoutineFollower::RoutineFollower(const std::shared_ptr<RoutineRoster> &roster, QObject *parent) : QObject(parent)
{
    follow(roster);
}

void RoutineFollower::setWorkspace(const QVariant &workspace)
{
    bound_ = workspace;
    const auto roster = ofWorkspace<RoutineRoster>(workspace.canConvert<Workspace>() ? workspace.value<Workspace>() : Workspaces::shown());
    if (roster == roster_)
        return;
    roster_->disconnect(this);
    follow(roster);
    emit entered();
    emit changed();
}

void RoutineFollower::follow(const std::shared_ptr<RoutineRoster> &roster)
{
    roster_ = roster;
    connect(roster.get(), &RoutineRoster::changed, this, &RoutineFollower::changed);
}
