#pragma once

#include "Connectors/Desktop/CalendarStore.h"

// The dates and times that agents write to calendars, and read there. All of them are in the user's own time zone, unless they name
// another one.
namespace CalendarDates {

struct Read {
    QDateTime at;
    bool isDay = false; // no time was written
};
// "2026-11-10T14:00", or "2026-11-10": that day's start or, for the end of a span, the next one's. Anything else fails.
Read parse(const QString &text, bool endOfDay = false);

// The event's own ID and when this occurrence begins: "system/17@2026-11-10T14:00:00+0100". For one that was moved, also when it began
// before, since another may begin there: "system/17@2026-11-10T14:00:00+0100@2026-11-03T14:00:00+0100".
QString id(const CalendarEntry &event);
struct ID {
    QString event;
    std::optional<QDateTime> start;
    std::optional<QDateTime> occurrence;
};
ID splitID(const QString &id);

// "2026-11-10T14:00:00+0100"
QString format(const QDateTime &time);

// "Tue, Nov 10, 2026" and "2:00 PM"
QString day(const QDateTime &time);
QString hour(const QDateTime &time);

// "Tue, Nov 10, 2026, 2:00 PM – 3:00 PM"
QString words(const CalendarSpan &span);

// What a record says at length, in one line: its first 500 characters.
QString shortNotes(const QString &notes);

}
