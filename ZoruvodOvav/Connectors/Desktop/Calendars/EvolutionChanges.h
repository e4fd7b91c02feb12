#pragma once

#include "Connectors/Desktop/Calendars/CalendarService.h"

// Adds, changes and removes entries.
class EvolutionChanges {
public:
    explicit EvolutionChanges(CalendarService &service) : service_(service) { }

    // These give the UID under which the entry is found afterwards.
    QString add(const CalendarList &list, const CalendarChange &entry) const;
    QString change(const CalendarEntry &entry, const CalendarChange &change, bool andFollowing) const;
    void remove(const CalendarEntry &entry, bool andFollowing) const;

private:
    QString changeOne(const CalendarEntry &entry, const CalendarChange &change, const OpenCalendar &from, const OpenCalendar &to) const;
    QString changeFollowing(
        const CalendarEntry &entry, const CalendarChange &change, const OpenCalendar &from, const OpenCalendar &to) const;
    template <class Rest>
    void orTakeBack(const QString &arrived, const OpenCalendar &to, Rest rest) const;

    CalendarService &service_;
};
