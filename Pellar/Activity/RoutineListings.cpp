#include "Activity/RoutineListings.h"

#include "Platform/Text.h"

#include <algorithm>

QList<ListedRoutine> RoutineListings::ordered(const QList<Routine> &routines, const QDateTime &now, const QMap<QString, QDateTime> &handled)
{
    QList<ListedRoutine> listed;
    for (const Routine &routine : routines)
        listed.append({.routine = routine, .next = Routines::next(routine, handled.value(routine.handle, now))});
    std::ranges::stable_sort(listed, [](const ListedRoutine &left, const ListedRoutine &right) {
        if (left.next != right.next)
            return left.next && (!right.next || *left.next < *right.next);
        return left.routine.name < right.routine.name;
    });
    return listed;
}

QList<ListedRoutine> RoutineListings::coming(const QList<ListedRoutine> &listed, qsizetype limit)
{
    QList<ListedRoutine> coming = listed;
    coming.removeIf([](const ListedRoutine &routine) { return !routine.next; });
    return coming.mid(0, limit);
}

QString RoutineListings::when(const QDateTime &run, const QDateTime &now)
{
    const QDateTime local = run.toLocalTime();
    const QDate today = now.toLocalTime().date();
    const char *const parts = local.date().year() == today.year() ? "EEEMMMd" : "EEEyMMMd";
    const QString day = local.date() == today ? "Today" : local.date() == today.addDays(1) ? "Tomorrow" : Text::partsOfTime(local, parts);
    return day + ", " + Text::partsOfTime(local, "jmm");
}

QList<Routine> RoutineListings::done(const Team &by, const std::optional<Agent> &chief, const QList<Routine> &routines)
{
    QList<Routine> theirs = routines;
    theirs.removeIf([&](const Routine &routine) { return !by.member(routine.agent.isEmpty() && chief ? chief->handle : routine.agent); });
    return theirs;
}

QList<Routine> RoutineListings::of(const Project &project, const QList<Routine> &routines)
{
    QList<Routine> own = routines;
    own.removeIf([&](const Routine &routine) { return routine.project != project.handle; });
    return own;
}

QList<Agent> RoutineListings::doers(const Workspace &workspace, const QString &project)
{
    QList<Agent> agents = Workspaces::within(workspace, [&] { return Agents::available(project, Agents::folder()); });
    std::ranges::stable_partition(agents, &Agent::isChiefOfStaff);
    return agents;
}

QList<Project> RoutineListings::projects(const Workspace &workspace)
{
    return Workspaces::within(workspace, [] { return Projects::discover().projects; });
}
