#pragma once

#include "Records/Routine.h"

#include <QtQml/qqmlregistration.h>

// The ways to say when a routine runs.
namespace ScheduleKind {
Q_NAMESPACE
QML_ELEMENT

enum Value { Daily, Weekdays, Weekly, Monthly, Hourly, Once, Custom };
Q_ENUM_NS(Value)

}

// A routine in the form in which it is edited: with an everyday schedule where there is one with just the same runs.
struct RoutineDraft {
    Q_GADGET
    FIELD(QString, name)
    FIELD(QString, agent) // its handle; empty for the Chief of Staff
    FIELD(QString, prompt)
    FIELD(ScheduleKind::Value, kind) // the fields of the other kinds keep their values
    FIELD(int, hour)
    FIELD(int, minute)
    FIELD(int, weekday) // from 0, Sunday
    FIELD(int, day) // of the month, to 28
    FIELD(int, every) // so many hours
    FIELD(QDateTime, date)
    FIELD(QString, custom) // a cron expression
    FIELD(Routine::Missed, missed)
    FIELD(int, limit) // minutes that a run may take
    FIELD(QString, project) // its handle, or empty
public:
    QTimeZone timeZone{}; // of the hours and days

    using Kind = ScheduleKind::Value;
    static const QList<int> &spans(); // the hours that may lie between two runs
    static const QStringList &weekdayNames();
    static const QList<int> &limits(); // the minutes to choose from
    static QString words(int limit); // "1½ hours"

    RoutineDraft(); // of a new routine
    RoutineDraft(const Routine &routine, const QDateTime &now);

    Schedule schedule() const; // fails with what is wrong with it

    // Why no routine can be kept with this schedule; empty when one can.
    QString problem(const QDateTime &now) const;
    struct Preview {
        QString words;
        QList<QDateTime> next; // three runs
    };
    std::optional<Preview> preview(const QDateTime &now) const;
    bool canAdd(const QDateTime &now) const;

    // Over the routine that it was made of.
    bool changesSchedule(const Routine &routine, const QDateTime &now) const;
    bool canSave(const Routine &over, const QDateTime &now) const;
    // Puts what differs from the routine that the draft was made of into the routine as it is by now.
    void apply(Routine &current, const Routine &over, const QDateTime &now) const;
    // Takes from the routine as it is by now what the draft has as in the routine that it was made of.
    void follow(const Routine &current, const Routine &over, const QDateTime &now);

    bool operator==(const RoutineDraft &) const = default;
};
