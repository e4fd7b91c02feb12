#pragma once

#include "Connectors/Desktop/Calendars/OpenCalendar.h"

// Writes changes into entries that come from one calendar and go to another one, or back to the same.
class EntryWriter {
public:
    EntryWriter(const OpenCalendar &from, const OpenCalendar &to) : from_(from), to_(to) { }

    void write(const CalendarChange &change, ICalComponent *entry) const;

    // Makes the time zones that it names known where it goes. Each of its times may have its own.
    void bringZones(ICalComponent *entry) const;

private:
    void writeSpan(const CalendarSpan &span, ICalComponent *event) const;
    void writeDue(const CalendarChange::Due &due, ICalComponent *entry) const;
    void writeIsDone(bool isDone, ICalComponent *task) const;
    Form known(const Form &form) const;

    const OpenCalendar &from_;
    const OpenCalendar &to_;
};
