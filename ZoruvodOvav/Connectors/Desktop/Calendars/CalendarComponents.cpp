#include "Connectors/Desktop/Calendars/CalendarComponents.h"

#include <QRegularExpression>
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
    return QString::fromUtf8(kind == I_CAL_TZID_PARAMETER ? i_cal_parameter_get_tzid(parameter.get())
            : kind == I_CAL_CN_PARAMETER                  ? i_cal_parameter_get_cn(parameter.get())
                                                          : i_cal_parameter_get_filename(parameter.get()));
}

Component CalendarComponents::parsed(const QByteArray &text)
{
    return held(i_cal_component_new_from_string(text.constData()));
}

QByteArray CalendarComponents::textOf(ICalComponent *component)
{
    return taken(i_cal_component_as_ical_string(component)).toUtf8();
}

static QDate dateOf(const ICalTime *time)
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

// What a clock on the wall shows there. It is never put forward or back itself.
static QDateTime clockAt(const QDateTime &moment, const Form &form)
{
    const Time time = written(moment, form);
    const QTime hour = form.isDay
        ? QTime(0, 0)
        : QTime(i_cal_time_get_hour(time.get()), i_cal_time_get_minute(time.get()), i_cal_time_get_second(time.get()));
    return QDateTime(dateOf(time.get()), hour, Qt::UTC);
}

static QDateTime momentAt(const QDateTime &clock, const Form &form)
{
    const Time time = held(i_cal_time_new_null_time());
    i_cal_time_set_date(time.get(), clock.date().year(), clock.date().month(), clock.date().day());
    i_cal_time_set_time(time.get(), clock.time().hour(), clock.time().minute(), clock.time().second());
    return momentOf(time.get(), form);
}

Shift::Shift(const QDateTime &from, const Form &was, const QDateTime &to, const Form &is) :
    was(was), is(is), before(clockAt(from, was).date()), after(clockAt(to, is).date()),
    seconds_(clockAt(from, was).secsTo(clockAt(to, is))), isStill_(from == to && seconds_ == 0 && was.isDay == is.isDay)
{
}

QDateTime Shift::operator()(const QDateTime &time) const
{
    return momentAt(clockAt(time, was).addSecs(seconds_), is);
}

// Which of its month's Tuesdays a Tuesday is: the first is 1, the last -1.
static int placeInMonth(const QDate &day, bool isFromEnd)
{
    const int place = (day.day() - 1) / 7 + 1;
    return isFromEnd || place == 5 ? (day.day() - day.daysInMonth()) / 7 - 1 : place;
}

// "2TU" where an event moves from a second Tuesday to a third Wednesday: "3WE"
static QString movedWeekDay(const QString &name, const QDate &from, const QDate &to)
{
    static const QStringList names{"MO", "TU", "WE", "TH", "FR", "SA", "SU"};
    const QString day = names[(names.indexOf(name.right(2)) + from.daysTo(to) % 7 + 7) % 7];
    const int place = name.chopped(2).toInt();
    return (place && place == placeInMonth(from, place < 0) ? QString::number(placeInMonth(to, place < 0)) : name.chopped(2)) + day;
}

// The last time of a rule, in the way that goes with its new start. Without a time it is the whole day.
QString Shift::movedEnd(const QDate &day, const std::optional<QTime> &time, bool isUTC) const
{
    const QDateTime last(day, time.value_or(QTime(23, 59, 59)), Qt::UTC), end = (isUTC ? clockAt(last, was) : last).addSecs(seconds_);
    return is.isDay ? end.toString("yyyyMMdd")
        : is.zone   ? momentAt(end, is).toUTC().toString("yyyyMMddTHHmmssZ")
                    : end.toString("yyyyMMddTHHmmss");
}

void Shift::moveRules(ICalComponent *component) const
{
    static const QRegularExpression weekDays("BYDAY=([-+0-9A-Z,]+)"), monthDay("BYMONTHDAY=(\\d+)(?![\\d,])"),
        month("BYMONTH=(\\d+)(?![\\d,])"), place("BYSETPOS=(-?\\d+)(?![\\d,])"), end("UNTIL=(\\d{8})(?:T(\\d{6})(Z?))?");
    if (isStill_)
        return;
    changeRules(component, [&](QString &rule) {
        const auto replace = [&](const QRegularExpressionMatch &match, const QString &text) {
            rule.replace(match.capturedStart(1), match.capturedEnd() - match.capturedStart(1), text);
        };
        if (const auto match = weekDays.match(rule); match.hasMatch()) {
            QStringList days = match.captured(1).split(',');
            for (QString &day : days)
                day = movedWeekDay(day, before, after);
            replace(match, days.join(','));
            if (const auto which = place.match(rule); days.size() == 1 && which.hasMatch())
                replace(which, movedWeekDay(which.captured(1) + "MO", before, after).chopped(2));
        }
        for (const auto &[pattern, old, now] : {std::tuple(monthDay, before.day(), after.day()), {month, before.month(), after.month()}})
            if (const auto match = pattern.match(rule); match.hasMatch() && match.captured(1).toInt() == old)
                replace(match, QString::number(now));
        if (const auto match = end.match(rule); match.hasMatch())
            replace(match,
                movedEnd(QDate::fromString(match.captured(1), "yyyyMMdd"),
                    match.captured(2).isEmpty() ? std::nullopt : std::optional(QTime::fromString(match.captured(2), "HHmmss")),
                    !match.captured(3).isEmpty()));
    });
}
