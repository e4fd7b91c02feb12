#include "Connectors/Desktop/Calendars/EvolutionChanges.h"

#include "Connectors/Desktop/Calendars/EntryWriter.h"
#include "Connectors/Desktop/Calendars/Recurrence.h"

using namespace CalendarComponents;

static QString uidOf(const CalendarEntry &entry)
{
    return entry.id.section('/', 1);
}

static void setNewUID(ICalComponent *entry)
{
    i_cal_component_set_uid(entry, taken(e_util_generate_uid()).toUtf8().constData());
}

QString EvolutionChanges::add(const CalendarList &list, const CalendarChange &entry) const
{
    static constexpr ICalComponentKind kinds[] = {I_CAL_VEVENT_COMPONENT, I_CAL_VTODO_COMPONENT, I_CAL_VJOURNAL_COMPONENT};
    const OpenCalendar &calendar = service_.calendar(list);
    calendar.mustKeepChanges();
    const Component component = held(i_cal_component_new(kinds[int(list.kind)]));
    setNewUID(component.get());
    EntryWriter(calendar, calendar).write(entry, component.get());
    return calendar.create(component);
}

// What comes from another calendar keeps its UID, by which its organizer changes and cancels it. But for one of several, where the UID is
// taken, and for what the user has invited others to: their calendars hear that the old one is cancelled.
static QString handOver(const CalendarEntry &entry, bool isWhole, const Component &component, const OpenCalendar &to)
{
    if (isWhole && (entry.isOthers || entry.people.isEmpty())) {
        try {
            return to.create(component);
        } catch (const GLibFailure &failure) {
            if (failure.domain != E_CAL_CLIENT_ERROR && failure.domain != E_CLIENT_ERROR)
                throw;
        }
    }
    setNewUID(component.get());
    return to.create(component);
}

// Does the rest, without which what has arrived would be there twice.
template <class Rest>
void EvolutionChanges::orTakeBack(const QString &arrived, const OpenCalendar &to, Rest rest) const
{
    try {
        rest();
    } catch (const Failure &) {
        service_.finishSteps();
        to.erase(arrived);
        throw;
    }
}

static void eraseOne(const CalendarEntry &entry, const OpenCalendar &calendar)
{
    const bool isAll = calendar.hasSingleDates(uidOf(entry));
    if (const Component own = parsed(entry.component); e_cal_util_component_is_instance(own.get()))
        calendar.eraseInstance(own);
    if (isAll)
        return;
    const Component event = calendar.entry(uidOf(entry));
    Recurrence(event.get(), calendar.times()).leaveOut(*entry.occurrence);
    calendar.modify(event, E_CAL_OBJ_MOD_ALL);
}

static void eraseFollowing(const CalendarEntry &entry, const OpenCalendar &calendar)
{
    const bool isAll = calendar.hasSingleDates(uidOf(entry));
    for (const Component &one : calendar.changedOnes(uidOf(entry), *entry.occurrence))
        calendar.eraseInstance(one);
    if (isAll)
        return;
    const Component event = calendar.entry(uidOf(entry));
    Recurrence(event.get(), calendar.times()).endBefore(*entry.occurrence);
    calendar.modify(event, E_CAL_OBJ_MOD_ALL);
}

QString EvolutionChanges::changeOne(
    const CalendarEntry &entry, const CalendarChange &change, const OpenCalendar &from, const OpenCalendar &to) const
{
    Component component = parsed(entry.component);
    const bool isOne = entry.repeats && entry.occurrence; // of several
    if (isOne && !e_cal_util_component_is_instance(component.get()))
        component = Recurrence(component.get(), from.times()).instance(*entry.occurrence);
    if (isOne)
        removeAll(component.get(), {I_CAL_RRULE_PROPERTY, I_CAL_RDATE_PROPERTY, I_CAL_EXDATE_PROPERTY, I_CAL_EXRULE_PROPERTY});
    const EntryWriter writer(from, to);
    writer.write(change, component.get());
    if (&from == &to) {
        from.modify(component, isOne ? E_CAL_OBJ_MOD_THIS : E_CAL_OBJ_MOD_ALL);
        return uidOf(entry);
    }

    // It goes only when it has arrived.
    removeAll(component.get(), {I_CAL_RECURRENCEID_PROPERTY});
    writer.bringZones(component.get());
    const QString arrived = handOver(entry, !isOne, component, to);
    orTakeBack(arrived, to, [&] { isOne ? eraseOne(entry, from) : from.erase(uidOf(entry)); });
    return arrived;
}

// The later occurrences become an event of their own, unless it is all of them. Those that were changed by themselves stay so.
QString EvolutionChanges::changeFollowing(
    const CalendarEntry &entry, const CalendarChange &change, const OpenCalendar &from, const OpenCalendar &to) const
{
    const QString uid = uidOf(entry);
    const EntryTimes &times = from.times();
    const Component event = from.entry(uid);
    const Recurrence recurrence(event.get(), times);
    const QList<Component> ones = from.changedOnes(uid, *entry.occurrence);
    const bool isWhole = recurrence.isFirst(*entry.occurrence);
    const Component later = recurrence.rest(*entry.occurrence);
    removeAll(later.get(), {I_CAL_RECURRENCEID_PROPERTY});
    const EntryWriter writer(from, to);
    writer.write(change, later.get());
    CalendarChange texts = change;
    texts.span.reset();
    if (isWhole && &from == &to && (ones.isEmpty() || !change.span)) {
        from.modify(later, E_CAL_OBJ_MOD_ALL);
        for (const Component &one : ones) {
            writer.write(texts, one.get());
            from.modify(one, E_CAL_OBJ_MOD_THIS);
        }
        return uid;
    }

    const Form was = times.form(event.get(), I_CAL_DTSTART_PROPERTY), form = times.form(later.get(), I_CAL_DTSTART_PROPERTY);
    writer.bringZones(later.get());
    const QString arrived = handOver(entry, isWhole && &from != &to, later, to);
    orTakeBack(arrived, to, [&] {
        for (const Component &one : ones) {
            i_cal_component_set_uid(one.get(), arrived.toUtf8().constData());
            writer.write(texts, one.get());
            writer.bringZones(one.get());
            if (change.span) {
                const Shift shift(*entry.occurrence, was, change.span->start, form);
                const QDateTime occurrence = shift(times.moment(one.get(), I_CAL_RECURRENCEID_PROPERTY).value());
                Recurrence::place(one.get(), occurrence, *change.span, form);
            }
            to.modify(one, E_CAL_OBJ_MOD_THIS);
        }
        isWhole ? from.erase(uid) : eraseFollowing(entry, from);
    });
    return arrived;
}

QString EvolutionChanges::change(const CalendarEntry &entry, const CalendarChange &change, bool andFollowing) const
{
    const OpenCalendar &from = service_.calendar(entry.list), &to = service_.calendar(change.list.value_or(entry.list));
    from.mustKeepChanges();
    to.mustKeepChanges();
    if (andFollowing || &from != &to)
        service_.finishSteps();
    const bool isFollowing = andFollowing && entry.repeats && entry.occurrence && !from.hasSingleDates(uidOf(entry));
    return isFollowing ? changeFollowing(entry, change, from, to) : changeOne(entry, change, from, to);
}

void EvolutionChanges::remove(const CalendarEntry &entry, bool andFollowing) const
{
    const OpenCalendar &calendar = service_.calendar(entry.list);
    calendar.mustKeepChanges();
    const QString uid = uidOf(entry);
    if (entry.repeats)
        service_.finishSteps();
    const auto isWhole = [&] {
        return !calendar.hasSingleDates(uid) && Recurrence(calendar.entry(uid).get(), calendar.times()).isFirst(*entry.occurrence);
    };
    if (!entry.repeats || !entry.occurrence || (andFollowing && isWhole()))
        calendar.erase(uid);
    else if (andFollowing)
        eraseFollowing(entry, calendar);
    else
        eraseOne(entry, calendar);
}
