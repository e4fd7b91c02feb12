#include "Staff/MemberList.h"

void MemberList::setPersonnel(Personnel *personnel)
{
    personnel_ = personnel;
    connect(personnel, &Personnel::recordsChanged, this, &MemberList::update);
    update();
}

void MemberList::setWhose(const QVariant &whose)
{
    whose_ = whose;
    update();
}

void MemberList::update()
{
    if (!personnel_)
        return;
    if (whose_.canConvert<Team>()) {
        const auto team = whose_.value<Team>();
        rows_.show(personnel_->members(team.members, team.lead));
    }
    if (whose_.canConvert<Project>()) {
        const auto project = whose_.value<Project>();
        rows_.show(personnel_->members(project.members, project.lead, project));
    }
}
