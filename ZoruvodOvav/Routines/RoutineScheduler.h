#pragma once

#include "Platform/Task.h"
#include "Records/Routine.h"
#include "Records/Workspace.h"

#include <list>

// Decides which routines of a data folder's workspaces are due, has them run, and keeps the record of what became of each time. May be
// used from any thread; only `tick` and `runNow` read files.
class RoutineScheduler {
public:
    // Does the whole run, in its workspace, and doesn't record it. Nothing when the run is to leave no trace.
    using Run = std::function<std::optional<RoutineRun>(const Routine &, const Routines::Due &, const Workspace &)>;

    // One run in progress.
    struct Active {
        QString workspace; // these are handles
        QString routine;
        QDateTime scheduled;
        QDateTime started;
        bool operator==(const Active &) const = default;
    };
    static constexpr int mostAtOnce = 2; // scheduled runs, in all workspaces together

    // `onChange` is told, on any thread, after each run that was skipped, began or ended.
    RoutineScheduler(const QString &data, const std::function<void()> &onChange, const Run &run);
    ~RoutineScheduler(); // stops what runs, and waits for it

    // One look at all routines. To be called again and again.
    void tick(const QDateTime &now);
    // Outside its schedule, and beyond the most at once. Does nothing for a routine that runs.
    void runNow(const Routine &routine, const Workspace &workspace, const QDateTime &now);

    QList<Active> active() const; // the first to start first
    bool isRunning(const Routine &routine, const Workspace &workspace) const;
};
