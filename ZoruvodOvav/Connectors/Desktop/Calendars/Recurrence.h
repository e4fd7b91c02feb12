#pragma once

#include "Connectors/Desktop/Calendars/EntryTimes.h"
#include "Connectors/Desktop/Calendars/Shift.h"

// How an event repeats. What changes it writes into the event itself.
class Recurrence {
public:
    Recurrence(ICalComponent *event, const EntryTimes &times) : event_(event), times_(times) { }

    // No program makes such an event, and its dates would take minutes to work out.
    bool isTooOften() const;

    // All that its rules give between two times, but for those that are left out.
    QList<CalendarSpan> occurrences(const QDateTime &from, const QDateTime &to) const;
    bool isFirst(const QDateTime &occurrence) const;

    // One occurrence as a component of its own, in the time zone of the whole, and still with its rules.
    Component instance(const QDateTime &occurrence) const;
    // The same, whose rules give what is left of the event from there on.
    Component rest(const QDateTime &occurrence) const;
    // Sets when one takes place, for as long as the span.
    static void place(ICalComponent *instance, const QDateTime &occurrence, const CalendarSpan &span, const Form &form);

    void leaveOut(const QDateTime &occurrence) const;
    void endBefore(const QDateTime &occurrence) const;
    void move(const Shift &shift) const;

private:
    Component begunLater(const QDateTime &time) const;
    void keepDates(const std::function<bool(const QDateTime &)> &isKept) const;

    ICalComponent *const event_;
    const EntryTimes &times_;
};
