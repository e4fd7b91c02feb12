#pragma once

#include "Activity/RoutineHost.h"
#include "Permissions/Approvals.h"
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

// What a run of a routine has to ask.
struct RoutineAsking {
    Q_GADGET
    FIELD(QUuid, id)
    FIELD(QString, routine) // its handle
    FIELD(PendingApproval, pending)
    FIELD(QString, why) // it wasn't decided without the user
public:
    bool operator==(const RoutineAsking &) const = default;
};

// The routines of the workspace on screen as a list that the user works with.
class RoutineDesk : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QAbstractItemModel *routines READ routines CONSTANT) // of ShownRoutine, the next to run first
    Q_PROPERTY(QAbstractItemModel *questions READ questions CONSTANT) // of RoutineAsking, the oldest first
    OBSERVED(int, count) // of routines
    OBSERVED(QStringList, problems) // one sentence for each record that can't be read
    OBSERVED(QString, elsewhere) // that other workspaces have questions; empty when none has
    OBSERVED(QString, trouble) // why the last change failed; empty when it went well
    SETTABLE(QDateTime, now, QDateTime::currentDateTimeUtc()) // what the times are told by

public:
    explicit RoutineDesk(QObject *parent = nullptr) : RoutineDesk(RoutineHost::shared(), parent) { }
    explicit RoutineDesk(RoutineHost &host, QObject *parent = nullptr);

    Rows<ShownRoutine, &ShownRoutine::handle> *routines() { return &routines_; }
    Rows<RoutineAsking, &RoutineAsking::id> *questions() { return &questions_; }

    Q_INVOKABLE void refresh() { host_.refresh(); }
    Q_INVOKABLE void runNow(const Routine &routine) { host_.runNow(routine); }
    Q_INVOKABLE void setPaused(const Routine &routine, bool isPaused) { host_.setPaused(isPaused, routine, tell()); }
    Q_INVOKABLE void remove(const Routine &routine) { host_.remove(routine, tell()); }
    Q_INVOKABLE void answer(const QUuid &question, const ApprovalAnswer &answer) { host_.answer(question, answer); }

private:
    void update();
    ShownRoutine shown(const ListedRoutine &listed) const;
    QString warning(const Routine &routine) const;
    RoutineHost::Done tell();

    RoutineHost &host_;
    Rows<ShownRoutine, &ShownRoutine::handle> routines_;
    Rows<RoutineAsking, &RoutineAsking::id> questions_;
};
