#pragma once

#include "Activity/RoutineHost.h"
#include "Platform/Settable.h"
#include "Staff/Pages/ProfileSide.h"

// The routines that an agent or a team does, or that are done in a project, as a profile lists them. Those of the workspace on screen:
//   ProfileRoutines { id: routines; whose: page.agent; chief: personnel.agents.chief; now: pages.now }
class ProfileRoutines : public QObject {
    Q_OBJECT
    QML_ELEMENT
    SETTABLE(QVariant, whose)
    SETTABLE(QVariant, chief) // the Chief of Staff does those that name no agent; undefined when there is none
    SETTABLE(QDateTime, now, QDateTime::currentDateTimeUtc())
    OBSERVED(QList<ProfileItem>, items)

public:
    explicit ProfileRoutines(QObject *parent = nullptr);

    static ProfileItem item(const ListedRoutine &listed, const QDateTime &now);

private:
    void update();
};
