#pragma once

#include "Connectors/Desktop/Calendars/EntryTimes.h"

// The events that the service keeps on the disk of a calendar on a server. While that server says nothing, the service doesn't hand them
// out. They are only to be read: what is changed has to be as it is now.
class KeptCalendar {
public:
    // Fails unless all events were fetched once.
    KeptCalendar(const QString &id, const CalendarWork &work);

    static bool isWhole(const QString &id);

    const QList<Component> &events() const { return events_; }
    const EntryTimes &times() const { return times_; }

private:
    using KnownZones = ECalClientTzlookupICalCompData;

    const Component calendar_ = held(i_cal_component_new_vcalendar());
    const std::shared_ptr<KnownZones> zones_{
        e_cal_client_tzlookup_icalcomp_data_new(calendar_.get()), e_cal_client_tzlookup_icalcomp_data_free};
    QList<Component> events_;
    const EntryTimes times_;
};
