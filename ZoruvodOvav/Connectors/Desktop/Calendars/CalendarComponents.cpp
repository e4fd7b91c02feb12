#include "Connectors/Desktop/Calendars/CalendarComponents.h"

#include <QTimeZone>

using namespace CalendarComponents;

QList<Property> CalendarComponents::properties(ICalComponent *component, ICalPropertyKind kind)
{
    QList<Property> found;
    for (ICalProperty *at = i_cal_component_get_first_property(component, kind); at;
         at = i_cal_component_get_next_property(component, kind))
        found.append(held(at));
    return found;
}

void CalendarComponents::removeAll(ICalComponent *component, std::initializer_list<ICalPropertyKind> kinds)
{
    for (const ICalPropertyKind kind : kinds)
        e_cal_util_component_remove_property_by_kind(component, kind, true);
}

QString CalendarComponents::parameter(const Property &property, ICalParameterKind kind)
{
    const auto parameter = held(i_cal_property_get_first_parameter(property.get(), kind));
    if (!parameter)
        return {};
    if (kind == I_CAL_TZID_PARAMETER)
        return QString::fromUtf8(i_cal_parameter_get_tzid(parameter.get()));
    // Others give these names, which can hold lines.
    return QString::fromUtf8(
        kind == I_CAL_CN_PARAMETER ? i_cal_parameter_get_cn(parameter.get()) : i_cal_parameter_get_filename(parameter.get()))
        .simplified();
}

Component CalendarComponents::parsed(const QByteArray &text)
{
    return held(i_cal_component_new_from_string(text.constData()));
}

QByteArray CalendarComponents::textOf(ICalComponent *component)
{
    return taken(i_cal_component_as_ical_string(component)).toUtf8();
}

QDate CalendarComponents::dateOf(const ICalTime *time)
{
    return {i_cal_time_get_year(time), i_cal_time_get_month(time), i_cal_time_get_day(time)};
}

ICalTimezone *CalendarComponents::ownZone()
{
    ICalTimezone *zone = i_cal_timezone_get_builtin_timezone(QTimeZone::systemTimeZoneId().constData());
    return zone ? zone : i_cal_timezone_get_utc_timezone();
}

QDateTime CalendarComponents::momentOf(const ICalTime *time, const Form &form)
{
    if (form.isDay)
        return dateOf(time).startOfDay();
    if (form.zone)
        return QDateTime::fromSecsSinceEpoch(i_cal_time_as_timet_with_zone(time, form.zone));
    return QDateTime(dateOf(time), QTime(i_cal_time_get_hour(time), i_cal_time_get_minute(time), i_cal_time_get_second(time)));
}

Time CalendarComponents::written(const QDateTime &moment, const Form &form)
{
    if (!form.isDay && form.zone) {
        const Time time = held(i_cal_time_new_from_timet_with_zone(moment.toSecsSinceEpoch(), false, form.zone));
        i_cal_time_set_timezone(time.get(), form.zone); // it counts as UTC otherwise
        return time;
    }
    const Time time = held(i_cal_time_new_null_time());
    const QDate day = moment.date();
    i_cal_time_set_date(time.get(), day.year(), day.month(), day.day());
    if (form.isDay)
        i_cal_time_set_is_date(time.get(), true);
    else
        i_cal_time_set_time(time.get(), moment.time().hour(), moment.time().minute(), moment.time().second());
    return time;
}

static ICalProperty *extraDate(ICalTime *time)
{
    const auto date = held(i_cal_datetimeperiod_new());
    i_cal_datetimeperiod_set_time(date.get(), time);
    return i_cal_property_new_rdate(date.get());
}

void CalendarComponents::addTime(ICalComponent *component, ICalPropertyKind kind, const QDateTime &moment, const Form &form)
{
    const Time time = written(moment, form);
    ICalProperty *property = kind == I_CAL_DTSTART_PROPERTY ? i_cal_property_new_dtstart(time.get())
        : kind == I_CAL_DTEND_PROPERTY                      ? i_cal_property_new_dtend(time.get())
        : kind == I_CAL_DUE_PROPERTY                        ? i_cal_property_new_due(time.get())
        : kind == I_CAL_EXDATE_PROPERTY                     ? i_cal_property_new_exdate(time.get())
        : kind == I_CAL_RDATE_PROPERTY                      ? extraDate(time.get())
                                                            : i_cal_property_new_recurrenceid(time.get());
    if (!form.isDay && form.zone && form.zone != i_cal_timezone_get_utc_timezone())
        i_cal_property_take_parameter(property, i_cal_parameter_new_tzid(i_cal_timezone_get_tzid(form.zone)));
    i_cal_component_take_property(component, property);
}

void CalendarComponents::setTime(ICalComponent *component, ICalPropertyKind kind, const QDateTime &moment, const Form &form)
{
    removeAll(component, {kind});
    addTime(component, kind, moment, form);
}

void CalendarComponents::changeRules(ICalComponent *component, const std::function<void(QString &rule)> &change)
{
    for (const Property &property : properties(component, I_CAL_RRULE_PROPERTY)) {
        QString text = taken(i_cal_recurrence_to_string(held(i_cal_property_get_rrule(property.get())).get()));
        change(text);
        i_cal_property_set_rrule(property.get(), held(i_cal_recurrence_new_from_string(text.toUtf8().constData())).get());
        i_cal_property_remove_parameter_by_name(property.get(), "X-EVOLUTION-ENDDATE"); // worked out anew by the store
    }
}

void CalendarComponents::setText(ICalComponent *component, ICalPropertyKind kind, const std::optional<QString> &text)
{
    if (!text)
        return;
    removeAll(component, {kind});
    if (text->isEmpty())
        return;
    const QByteArray bytes = text->toUtf8();
    i_cal_component_take_property(component,
        kind == I_CAL_SUMMARY_PROPERTY           ? i_cal_property_new_summary(bytes.constData())
            : kind == I_CAL_DESCRIPTION_PROPERTY ? i_cal_property_new_description(bytes.constData())
            : kind == I_CAL_LOCATION_PROPERTY    ? i_cal_property_new_location(bytes.constData())
                                                 : i_cal_property_new_url(bytes.constData()));
}
