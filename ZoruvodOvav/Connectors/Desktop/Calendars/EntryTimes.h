#pragma once

#include "Connectors/Desktop/CalendarStore.h"
#include "Connectors/Desktop/Calendars/CalendarComponents.h"
#include "Connectors/Desktop/Calendars/CalendarWork.h"

// What knows the time zones that a calendar's entries name.
struct Zones {
    ECalRecurResolveTimezoneCb find;
    gpointer calendar; // is handed to it
};

// The times of a calendar's entries.
class EntryTimes {
public:
    EntryTimes(const Zones &zones, const CalendarWork &work) : zones_(zones), work_(work) { }

    Form form(const Property &time) const;
    std::optional<QDateTime> moment(const Property &time) const;

    // The entry's only time of this kind, if it has one.
    Form form(ICalComponent *entry, ICalPropertyKind kind) const;
    std::optional<QDateTime> moment(ICalComponent *entry, ICalPropertyKind kind) const;

    std::optional<CalendarSpan> span(ICalComponent *event) const;

    const Zones &zones() const { return zones_; }
    const CalendarWork &work() const { return work_; }

private:
    const Zones zones_;
    const CalendarWork &work_;
};
