#pragma once

#include "Activity/RoutineFollower.h"
#include "Platform/Rows.h"
#include "Platform/Settable.h"

// A routine as its row says it.
struct ShownRoutine {
    Q_GADGET
    FIELD(QString, handle)
    FIELD(Routine, routine)
    FIELD(QString, about) // who does it and when, and which agent set it up
    FIELD(QString, status) // a word, or the time of its next run
    FIELD(bool, isRunning)
    FIELD(QString, warning) // why it is paused, or how its last run went wrong
    FIELD(QString, backupNote)
public:
    bool operator==(const ShownRoutine &) const = default;
};

// The routines of a workspace as a list that the user works with.
class RoutineDesk : public RoutineFollower {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QAbstractItemModel *routines READ routines CONSTANT) // of ShownRoutine, the next to run first
    Q_PROPERTY(QAbstractItemModel *questions READ questions CONSTANT) // of PendingApproval, the oldest first
    OBSERVED(int, count) // of routines
    OBSERVED(QStringList, problems) // one sentence for each record that can't be read
    OBSERVED(QString, elsewhere) // that other workspaces have questions; empty when none has
    OBSERVED(QString, trouble) // why the last change failed; empty when it went well
    SETTABLE(QDateTime, now, QDateTime::currentDateTimeUtc()) // what the times are told by

public:
    explicit RoutineDesk(QObject *parent = nullptr) : RoutineFollower(parent) { begin(); }
    explicit RoutineDesk(const std::shared_ptr<RoutineRoster> &roster) : RoutineFollower(roster, nullptr) { begin(); }

    Rows<ShownRoutine, &ShownRoutine::handle> *routines() { return &routines_; }
    Rows<PendingApproval, &PendingApproval::id> *questions() { return &questions_; }

    Q_INVOKABLE void refresh() { roster().refresh(); }
    Q_INVOKABLE void runNow(const Routine &routine) { roster().runNow(routine); }
    Q_INVOKABLE void setPaused(const Routine &routine, bool isPaused) { roster().setPaused(isPaused, routine, tell()); }
    Q_INVOKABLE void remove(const Routine &routine) { roster().remove(routine, tell()); }
    Q_INVOKABLE void answer(const QUuid &question, const ApprovalAnswer &answer) { roster().host().answer(question, answer); }

private:
    void begin();
    void update();
    ShownRoutine shown(const ListedRoutine &listed) const;
    QString warning(const Routine &routine) const;
    RoutineRoster::Done tell();

    Rows<ShownRoutine, &ShownRoutine::handle> routines_;
    Rows<PendingApproval, &PendingApproval::id> questions_;
};
