#pragma once

#include "Records/Project.h"
#include "Records/Routine.h"
#include "Records/Team.h"
#include "Records/Workspace.h"

// A routine with its next run.
struct ListedRoutine {
    Q_GADGET
    FIELD(Routine, routine)
    OPTIONAL_FIELD(QDateTime, next) // absent for one that is paused or has no run to come
public:
    bool operator==(const ListedRoutine &) const = default;
};

// Routines as every view orders and words them. Most views pass those of a `RoutineRoster`.
namespace RoutineListings {

// By their next run and then by name; those without one last. A run that is due but waits for its turn is still the next: `handled` says
// until when each routine's runs have been dealt with, by its handle.
QList<ListedRoutine> ordered(const QList<Routine> &routines, const QDateTime &now, const QMap<QString, QDateTime> &handled = {});
QList<ListedRoutine> coming(const QList<ListedRoutine> &listed, qsizetype limit); // those with a next run

// "Today, 9:00 AM", "Wed, Jan 7, 9:00 AM"
QString when(const QDateTime &run, const QDateTime &now);

// Those that the team's members do. Without a Chief of Staff, one that names no agent is nobody's. `Routines::done` has those of an agent.
QList<Routine> done(const Team &by, const std::optional<Agent> &chief, const QList<Routine> &routines);
QList<Routine> of(const Project &project, const QList<Routine> &routines);

// What a routine can be given to. These read files: never on the main thread.
QList<Agent> doers(const Workspace &workspace, const QString &project); // the Chief of Staff first
QList<Project> projects(const Workspace &workspace);

}
