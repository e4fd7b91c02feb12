#include "Connectors/Desktop/Calendars/Recurrence.h"

#include <QRegularExpression>

using namespace CalendarComponents;

// Each minute, or each hour for ages or of days that may never come.
bool Recurrence::isTooOften() const
{
    static const QRegularExpression minutes("FREQ=(SECOND|MINUTE)LY|BY(SECOND|MINUTE)=\\d+,"),
        rareDays("RSCALE|BYMONTH|BYYEARDAY|BYWEEKNO|BYSETPOS|BYDAY=[^;]*\\d");
    const bool isOld = i_cal_time_get_year(held(i_cal_component_get_dtstart(event_)).get()) < 1970;
    return std::ranges::any_of(properties(event_, I_CAL_RRULE_PROPERTY), [&](const Property &property) {
        const QString rule = taken(i_cal_recurrence_to_string(held(i_cal_property_get_rrule(property.get())).get()));
        return rule.contains(minutes) || (rule.contains("FREQ=HOURLY") && (isOld || rule.contains(rareDays)));
    });
}

// The store's library goes through all dates from the event's first one on, which takes long for many events of many years. So it is given
// one that has begun, in step, shortly before the time. The same event where that could give other dates.
Component Recurrence::begunLater(const QDateTime &time) const
{
    const Component same(event_, [](auto *) {});
    const QList<Property> rules = properties(event_, I_CAL_RRULE_PROPERTY);
    const std::optional<CalendarSpan> span = times_.span(event_);
    if (!span || rules.size() != 1 || !properties(event_, I_CAL_EXRULE_PROPERTY).isEmpty())
        return same;
    const auto rule = held(i_cal_property_get_rrule(rules.first().get()));
    const ICalRecurrenceFrequency often = i_cal_recurrence_get_freq(rule.get());
    if (i_cal_recurrence_get_count(rule.get()) || (often != I_CAL_DAILY_RECURRENCE && often != I_CAL_WEEKLY_RECURRENCE))
        return same;
    // How long it takes, as written with its end or its length. Where the clocks change within it, all dates would be so long.
    const auto lengths = [&](ICalComponent *event) {
        const CalendarSpan span = times_.span(event).value();
        const Form form = times_.form(event, I_CAL_DTSTART_PROPERTY);
        return std::pair(span.start.secsTo(span.end), span.start.secsTo(momentOf(held(i_cal_component_get_dtend(event)).get(), form)));
    };
    const qint64 step = std::max<qint64>(1, i_cal_recurrence_get_interval(rule.get())) * (often == I_CAL_WEEKLY_RECURRENCE ? 7 : 1);
    for (qint64 steps = span->end.daysTo(time) / step - 1, tries = 0; steps > 0 && tries < 3; --steps, ++tries) {
        const Component later = held(i_cal_component_clone(event_));
        const auto move = [&](ICalPropertyKind kind, auto get, auto set) {
            for (const Property &property : properties(later.get(), kind)) {
                const Time moved = held(get(property.get()));
                i_cal_time_adjust(moved.get(), int(steps * step), 0, 0, 0);
                set(property.get(), moved.get());
            }
        };
        move(I_CAL_DTSTART_PROPERTY, i_cal_property_get_dtstart, i_cal_property_set_dtstart);
        move(I_CAL_DTEND_PROPERTY, i_cal_property_get_dtend, i_cal_property_set_dtend);
        if (lengths(later.get()) == lengths(event_))
            return later;
    }
    return same;
}

QList<CalendarSpan> Recurrence::occurrences(const QDateTime &from, const QDateTime &to) const
{
    using Spans = QList<CalendarSpan>;
    const auto utc = [](const QDateTime &time) { return written(time, {.zone = i_cal_timezone_get_utc_timezone()}); };
    const Time first = utc(from), last = utc(to);
    const ECalRecurInstanceCb take = [](ICalComponent *, ICalTime *start, ICalTime *end, gpointer spans, GCancellable *, GError **) {
        const auto moment = [](ICalTime *time) {
            return momentOf(time, {.isDay = bool(i_cal_time_is_date(time)), .zone = i_cal_time_get_timezone(time)});
        };
        const bool isAllDay = i_cal_time_is_date(start);
        const QDateTime begin = moment(start);
        static_cast<Spans *>(spans)->append({begin, isAllDay ? std::max(begin, moment(end).addDays(-1)) : moment(end), isAllDay});
        return gboolean(true);
    };
    Spans spans;
    const Component begun = begunLater(from);
    const Zones &zones = times_.zones();
    times_.work().now()([&](auto *cancellable, auto **error) {
        return e_cal_recur_generate_instances_sync(
            begun.get(), first.get(), last.get(), take, &spans, zones.find, zones.calendar, ownZone(), cancellable, error);
    });
    return spans;
}

bool Recurrence::isFirst(const QDateTime &occurrence) const
{
    const std::optional<QDateTime> start = times_.moment(event_, I_CAL_DTSTART_PROPERTY);
    return !start || *start >= occurrence ||
        std::ranges::none_of(
            occurrences(start->addDays(-1), occurrence), [&](const CalendarSpan &span) { return span.start < occurrence; });
}

Component Recurrence::instance(const QDateTime &occurrence) const
{
    const std::optional<CalendarSpan> span = times_.span(event_);
    if (!span)
        throw Failure("The event has no start.");
    const Component instance = held(i_cal_component_clone(event_));
    place(instance.get(), occurrence, *span, times_.form(event_, I_CAL_DTSTART_PROPERTY));
    return instance;
}

Component Recurrence::rest(const QDateTime &occurrence) const
{
    static const QRegularExpression count("COUNT=(\\d+)");
    const Component rest = instance(occurrence), whole = held(i_cal_component_clone(event_));
    removeAll(whole.get(), {I_CAL_EXDATE_PROPERTY, I_CAL_RDATE_PROPERTY});
    changeRules(rest.get(), [&](QString &rule) {
        if (const auto match = count.match(rule); match.hasMatch()) {
            const QDateTime start = times_.moment(event_, I_CAL_DTSTART_PROPERTY).value();
            QList<CalendarSpan> gone = Recurrence(whole.get(), times_).occurrences(start.addDays(-1), occurrence);
            gone.removeIf([&](const CalendarSpan &span) { return span.start >= occurrence; });
            rule.replace(match.capturedStart(1), match.capturedLength(1), QString::number(match.captured(1).toInt() - gone.size()));
        }
    });
    Recurrence(rest.get(), times_).keepDates([&](const QDateTime &date) { return date >= occurrence; });
    return rest;
}

void Recurrence::place(ICalComponent *instance, const QDateTime &occurrence, const CalendarSpan &span, const Form &form)
{
    removeAll(instance, {I_CAL_DURATION_PROPERTY});
    setTime(instance, I_CAL_RECURRENCEID_PROPERTY, occurrence, form);
    setTime(instance, I_CAL_DTSTART_PROPERTY, occurrence, form);
    const QDateTime end =
        form.isDay ? occurrence.addDays(span.start.daysTo(span.end) + 1) : occurrence.addSecs(span.start.secsTo(span.end));
    setTime(instance, I_CAL_DTEND_PROPERTY, end, form);
}

void Recurrence::keepDates(const std::function<bool(const QDateTime &)> &isKept) const
{
    for (const ICalPropertyKind kind : {I_CAL_RDATE_PROPERTY, I_CAL_EXDATE_PROPERTY})
        for (const Property &property : properties(event_, kind))
            if (const auto date = times_.moment(property); date && !isKept(*date))
                i_cal_component_remove_property(event_, property.get());
}

// In the way in which the event's own times are written.
void Recurrence::leaveOut(const QDateTime &occurrence) const
{
    keepDates([&](const QDateTime &date) { return date != occurrence; });
    addTime(event_, I_CAL_EXDATE_PROPERTY, occurrence, times_.form(event_, I_CAL_DTSTART_PROPERTY));
}

// The store's own way to do so loses the whole event.
void Recurrence::endBefore(const QDateTime &occurrence) const
{
    static const QRegularExpression end(";?(COUNT|UNTIL)=[^;]*");
    const Form form = times_.form(event_, I_CAL_DTSTART_PROPERTY);
    const QDateTime last = form.isDay ? occurrence.addDays(-1) : occurrence.addSecs(-1);
    const QString until = form.isDay ? last.toString("yyyyMMdd")
        : form.zone                  ? last.toUTC().toString("yyyyMMddTHHmmssZ")
                                     : last.toString("yyyyMMddTHHmmss");
    changeRules(event_, [&](QString &rule) { rule = rule.remove(end) + ";UNTIL=" + until; });
    keepDates([&](const QDateTime &date) { return date < occurrence; });
}

// What was left out moves along, or it would come back.
void Recurrence::move(const Shift &shift) const
{
    shift.moveRules(event_);
    for (const ICalPropertyKind kind : {I_CAL_RDATE_PROPERTY, I_CAL_EXDATE_PROPERTY})
        for (const Property &property : properties(event_, kind)) {
            const std::optional<QDateTime> date = times_.moment(property);
            if (!date)
                continue;
            const bool isWholeDay = !shift.was.isDay && times_.form(property).isDay;
            i_cal_component_remove_property(event_, property.get());
            if (isWholeDay)
                addTime(event_, kind, date->addDays(shift.before.daysTo(shift.after)), {.isDay = true});
            else
                addTime(event_, kind, shift(*date), shift.is);
        }
}
