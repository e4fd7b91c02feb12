#include "Connectors/Desktop/Calendars/EntryWriter.h"

#include "Connectors/Desktop/Calendars/Recurrence.h"

using namespace CalendarComponents;

void EntryWriter::write(const CalendarChange &change, ICalComponent *entry) const
{
    setText(entry, I_CAL_SUMMARY_PROPERTY, change.title);
    setText(entry, I_CAL_DESCRIPTION_PROPERTY, change.notes);
    setText(entry, I_CAL_LOCATION_PROPERTY, change.location);
    setText(entry, I_CAL_URL_PROPERTY, change.link);
    if (change.span)
        writeSpan(*change.span, entry);
    if (change.due)
        writeDue(*change.due, entry);
    if (change.priority) {
        removeAll(entry, {I_CAL_PRIORITY_PROPERTY});
        if (*change.priority)
            i_cal_component_take_property(entry, i_cal_property_new_priority(*change.priority));
    }
    if (change.isDone)
        writeIsDone(*change.isDone, entry);
}

void EntryWriter::writeSpan(const CalendarSpan &span, ICalComponent *event) const
{
    const EntryTimes &times = from_.times();
    const std::optional<QDateTime> old = times.moment(event, I_CAL_DTSTART_PROPERTY);
    const Form was = old ? times.form(event, I_CAL_DTSTART_PROPERTY) : Form{.zone = ownZone()};
    const Form form = known({.isDay = span.isAllDay, .zone = was.isDay ? ownZone() : was.zone});
    if (old)
        Recurrence(event, times).move(Shift(*old, was, span.start, form));
    removeAll(event, {I_CAL_DURATION_PROPERTY});
    setTime(event, I_CAL_DTSTART_PROPERTY, span.start, form);
    setTime(event, I_CAL_DTEND_PROPERTY, span.isAllDay ? span.end.addDays(1) : span.end, form);
}

// It goes by the due time, and so along with it to the next date.
static void addAlarm(ECalComponent *task)
{
    const std::shared_ptr<ECalComponentAlarm> alarm(e_cal_component_alarm_new(), e_cal_component_alarm_free);
    e_cal_component_alarm_set_action(alarm.get(), E_CAL_COMPONENT_ALARM_DISPLAY);
    const auto now = held(i_cal_duration_new_from_int(0));
    e_cal_component_alarm_take_trigger(
        alarm.get(), e_cal_component_alarm_trigger_new_relative(E_CAL_COMPONENT_ALARM_TRIGGER_RELATIVE_END, now.get()));
    const char *title = i_cal_component_get_summary(e_cal_component_get_icalcomponent(task));
    e_cal_component_alarm_take_description(alarm.get(), e_cal_component_text_new(title ? title : "", nullptr));
    e_cal_component_add_alarm(task, alarm.get());
}

static void replaceContents(ICalComponent *entry, ICalComponent *by)
{
    while (ICalComponent *inner = i_cal_component_get_first_component(entry, I_CAL_ANY_COMPONENT)) {
        i_cal_component_remove_component(entry, inner);
        g_object_unref(inner);
    }
    removeAll(entry, {I_CAL_ANY_PROPERTY});
    for (const Property &property : properties(by, I_CAL_ANY_PROPERTY))
        i_cal_component_take_property(entry, i_cal_property_clone(property.get()));
    for (ICalComponent *inner = i_cal_component_get_first_component(by, I_CAL_ANY_COMPONENT); inner;
         inner = i_cal_component_get_next_component(by, I_CAL_ANY_COMPONENT)) {
        i_cal_component_take_component(entry, i_cal_component_clone(inner));
        g_object_unref(inner);
    }
}

void EntryWriter::writeDue(const CalendarChange::Due &due, ICalComponent *entry) const
{
    const EntryTimes &times = from_.times();
    const std::optional<QDateTime> old = times.moment(entry, I_CAL_DUE_PROPERTY), start = times.moment(entry, I_CAL_DTSTART_PROPERTY);
    const Form was = times.form(entry, I_CAL_DUE_PROPERTY);
    const auto wrapped = held(e_cal_component_new_from_icalcomponent(i_cal_component_clone(entry)));
    e_cal_component_remove_all_alarms(wrapped.get());
    ICalComponent *task = e_cal_component_get_icalcomponent(wrapped.get());
    removeAll(task, {I_CAL_DUE_PROPERTY, I_CAL_DURATION_PROPERTY});
    if (due.at) {
        const Form form = known({.isDay = !due.hasTime, .zone = ownZone()});
        if (start) // it begins as long before as it did
            setTime(task, I_CAL_DTSTART_PROPERTY, due.at->addSecs(old ? std::min<qint64>(0, old->secsTo(*start)) : 0), form);
        if (old)
            Shift(*old, was, *due.at, form).moveRules(task);
        setTime(task, I_CAL_DUE_PROPERTY, *due.at, form);
        if (due.hasTime)
            addAlarm(wrapped.get());
    }
    replaceContents(entry, task);
}

void EntryWriter::writeIsDone(bool isDone, ICalComponent *task) const
{
    if (!isDone) {
        removeAll(task, {I_CAL_COMPLETED_PROPERTY, I_CAL_PERCENTCOMPLETE_PROPERTY, I_CAL_STATUS_PROPERTY});
        i_cal_component_take_property(task, i_cal_property_new_status(I_CAL_STATUS_NEEDSACTION));
        return;
    }
    if (i_cal_component_get_status(task) == I_CAL_STATUS_COMPLETED)
        return;
    // A repeating one moves to its next date, which is reckoned from its start. Some programs give it only a due time.
    const std::optional<QDateTime> due = from_.times().moment(task, I_CAL_DUE_PROPERTY);
    const bool lacksStart = due && properties(task, I_CAL_DTSTART_PROPERTY).isEmpty();
    if (lacksStart)
        setTime(task, I_CAL_DTSTART_PROPERTY, *due, from_.times().form(task, I_CAL_DUE_PROPERTY));
    from_.tickOff(task);
    if (lacksStart)
        removeAll(task, {I_CAL_DTSTART_PROPERTY});
}

Form EntryWriter::known(const Form &form) const
{
    if (!form.isDay && form.zone && form.zone != i_cal_timezone_get_utc_timezone())
        to_.learn(form.zone);
    return form;
}

void EntryWriter::bringZones(ICalComponent *entry) const
{
    for (const Property &property : properties(entry, I_CAL_ANY_PROPERTY))
        if (!parameter(property, I_CAL_TZID_PARAMETER).isEmpty())
            known(from_.times().form(property));
}
