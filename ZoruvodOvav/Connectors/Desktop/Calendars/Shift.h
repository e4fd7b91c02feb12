#pragma once

#include "Connectors/Desktop/Calendars/CalendarComponents.h"

// The way from one start of what repeats to another, by the clock in the time zone in which each is written: its rules mean the days there,
// wherever the user is.
class Shift {
public:
    Shift(const QDateTime &from, const Form &was, const QDateTime &to, const Form &is);

    // The same way on from another of its times.
    QDateTime operator()(const QDateTime &time) const;

    // It goes on repeating from its new start: on the days that go with it, and as often as before.
    void moveRules(ICalComponent *component) const;

    const Form was;
    const Form is;
    const QDate before;
    const QDate after;

private:
    QString movedEnd(const QDate &day, const std::optional<QTime> &time, bool isUTC) const;

    const qint64 seconds_;
    const bool isStill_;
};
