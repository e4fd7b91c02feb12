#pragma once

#include "Activity/RoutineFollower.h"
#include "Platform/Settable.h"

// A routine that runs soon, as the home page names it.
struct ComingRoutine {
    Q_GADGET
    FIELD(QString, name)
    FIELD(QString, detail) // when, and who does it
public:
    bool operator==(const ComingRoutine &) const = default;
};

// The next few routines of a workspace.
class ComingRoutines : public RoutineFollower {
    Q_OBJECT
    QML_ELEMENT
    SETTABLE(QDateTime, now, QDateTime::currentDateTimeUtc())
    OBSERVED(QList<ComingRoutine>, items)

public:
    explicit ComingRoutines(QObject *parent = nullptr);

    static QList<ComingRoutine> of(const QList<Routine> &routines, const QDateTime &now);

private:
    void update() { set_items(of(roster().routines(), now())); }
};
