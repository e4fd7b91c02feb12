#pragma once

#include "Activity/RoutineDraft.h"
#include "Activity/RoutineHost.h"
#include "Activity/RoutineListings.h"
#include "Shared/Lists/Roster.h"

// The routines of one workspace, and how they stand; by their handles.
class RoutineRoster : public Roster {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    using Runs = QMap<QString, RoutineRun>;
    using Notes = QMap<QString, QString>;
    using Times = QMap<QString, QDateTime>;
    OBSERVED(QList<Routine>, routines)
    OBSERVED(QStringList, running)
    OBSERVED(Runs, lastRuns)
    OBSERVED(Times, handled) // until when their runs have been dealt with
    OBSERVED(Notes, backupNotes) // on the models that stand in for their agents' own

public:
    using Done = std::function<void(const QString &trouble)>; // told why it failed; an empty text when it went well
    explicit RoutineRoster(const Workspace &workspace, RoutineHost &host = RoutineHost::shared());

    RoutineHost &host() const { return host_; }
    // Any of the above, or what their runs ask.
    Q_SIGNAL void changed();

    void runNow(const Routine &routine) { host_.runNow(routine, workspace()); }
    void add(const RoutineDraft &draft, const Done &done);
    void save(const RoutineDraft &draft, const Routine &over, const Done &done); // `over` is what the draft was made of
    void setPaused(bool isPaused, const Routine &routine, const Done &done); // pausing ends its run
    void remove(const Routine &routine, const Done &done);

    QList<RoutineHost::Question> questions(const Routine &routine) const;
    // How a routine stands, in a word or by the time of its next run, which `next` leads in.
    QString status(const ListedRoutine &listed, const QDateTime &now, const QString &next = {}) const;

private:
    struct Found;
    void show(const Found &found);
    void change(const std::function<void()> &work, const Done &done);

    RoutineHost &host_;
};
