/*
 * Lists the next routines as short texts, made anew from the roster at construction and whenever
 * changed or nowChanged is emitted.
 */
#include "Home/ComingRoutines.h"

ComingRoutines::ComingRoutines(QObject *parent) : RoutineFollower(parent)
{
    connect(this, &ComingRoutines::changed, this, &ComingRoutines::update);
    connect(this, &ComingRoutines::nowChanged, this, &ComingRoutines::update);
    update();
}

QList<ComingRoutine> ComingRoutines::of(const QList<Routine> &routines, const QDateTime &now)
{
    QList<ComingRoutine> coming;
    for (const ListedRoutine &listed : RoutineListings::coming(RoutineListings::ordered(routines, now), 5)) {
        const Routine &routine = listed.routine;
        // An empty agent gives "Pellar" after the time, and an agent named "writer" gives
        // "@writer".
        const QString who = routine.agent.isEmpty() ? "Pellar" : '@' + routine.agent;
        coming.append({.name = routine.name, .detail = RoutineListings::when(*listed.next, now) + " · " + who});
    }
    return coming;
}
