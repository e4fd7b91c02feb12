#include "Connectors/Desktop/Calendars/EntryTimes.h"

using namespace CalendarComponents;

Form EntryTimes::form(const Property &time) const
{
    const auto value = held(i_cal_property_get_value(time.get()));
    const Time written =
        held(i_cal_value_isa(value.get()) == I_CAL_DATE_VALUE ? i_cal_value_get_date(value.get()) : i_cal_value_get_datetime(value.get()));
    if (i_cal_time_is_date(written.get()))
        return {.isDay = true};
    if (i_cal_time_is_utc(written.get()))
        return {.zone = i_cal_timezone_get_utc_timezone()};
    const QByteArray name = parameter(time, I_CAL_TZID_PARAMETER).toUtf8();
    return {.zone = name.isEmpty() ? nullptr : zones_.find(name.constData(), zones_.calendar, work_.now().cancellable(), nullptr)};
}

std::optional<QDateTime> EntryTimes::moment(const Property &time) const
{
    const auto value = held(i_cal_property_get_value(time.get()));
    const ICalValueKind kind = i_cal_value_isa(value.get());
    if (kind != I_CAL_DATE_VALUE && kind != I_CAL_DATETIME_VALUE && kind != I_CAL_DATETIMEDATE_VALUE)
        return {};
    const Time written = held(kind == I_CAL_DATE_VALUE ? i_cal_value_get_date(value.get()) : i_cal_value_get_datetime(value.get()));
    return momentOf(written.get(), form(time));
}

Form EntryTimes::form(ICalComponent *entry, ICalPropertyKind kind) const
{
    const QList<Property> found = properties(entry, kind);
    return found.isEmpty() ? Form() : form(found.first());
}

std::optional<QDateTime> EntryTimes::moment(ICalComponent *entry, ICalPropertyKind kind) const
{
    const QList<Property> found = properties(entry, kind);
    return found.isEmpty() ? std::nullopt : moment(found.first());
}

// An event of whole days ends on the day after in the store.
std::optional<CalendarSpan> EntryTimes::span(ICalComponent *event) const
{
    const std::optional<QDateTime> start = moment(event, I_CAL_DTSTART_PROPERTY);
    if (!start)
        return {};
    std::optional<QDateTime> end = moment(event, I_CAL_DTEND_PROPERTY);
    if (!end) {
        const auto length = held(i_cal_component_get_duration(event));
        end = start->addSecs(length ? i_cal_duration_as_int(length.get()) : 0);
    }
    const bool isAllDay = form(event, I_CAL_DTSTART_PROPERTY).isDay;
    if (isAllDay)
        end = std::max(*start, end->addDays(-1));
    return CalendarSpan{.start = *start, .end = *end, .isAllDay = isAllDay};
}
