#pragma once

#include "Activity/RoutineFollower.h"
#include "Platform/Settable.h"
#include "Staff/Pages/ProfileSide.h"

// The routines that an agent or a team does, or that are done in a project, as a profile lists them:
//   ProfileRoutines { whose: page.agent; chief: personnel.agents.chief; workspace: Surroundings.boundWorkspace; now: pages.now }
class ProfileRoutines : public RoutineFollower {
    Q_OBJECT
    QML_ELEMENT
    SETTABLE(QVariant, whose)
    SETTABLE(QVariant, chief) // the Chief of Staff does those that name no agent; undefined when there is none
    SETTABLE(QDateTime, now, QDateTime::currentDateTimeUtc())
    OBSERVED(QList<ProfileItem>, items)

public:
    explicit ProfileRoutines(QObject *parent = nullptr);

private:
    ProfileItem item(const ListedRoutine &listed) const;
    void update();
};
