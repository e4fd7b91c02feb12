#include "Connectors/Desktop/Calendars/EvolutionCalendars.h"

#include <QRegularExpression>
#include <QStorageInfo>

using namespace CalendarComponents;

static constexpr ICalComponentKind components[] = {I_CAL_VEVENT_COMPONENT, I_CAL_VTODO_COMPONENT, I_CAL_VJOURNAL_COMPONENT};

// A calendar has to know the time zones that its entries name.
Form EvolutionCalendars::knownZone(Form form, const Client &target)
{
    if (!form.isDay && form.zone && form.zone != i_cal_timezone_get_utc_timezone())
        work()(
            [&](auto *cancellable, auto **error) { return e_cal_client_add_timezone_sync(target.get(), form.zone, cancellable, error); });
    return form;
}

// Those of an entry that comes from another one. Each of its times may have its own.
void EvolutionCalendars::knownZones(ICalComponent *component, const Client &client, const Client &target)
{
    for (const Property &property : properties(component, I_CAL_ANY_PROPERTY))
        if (!parameter(property, I_CAL_TZID_PARAMETER).isEmpty())
            knownZone(formOf(property, client), target);
}

// What was left out of a repeating event moves along, or it would come back.
void EvolutionCalendars::moveDates(ICalComponent *component, const Shift &shift, const Client &client) const
{
    for (const ICalPropertyKind kind : {I_CAL_RDATE_PROPERTY, I_CAL_EXDATE_PROPERTY})
        for (const Property &property : properties(component, kind)) {
            const std::optional<QDateTime> date = momentIn(property, client);
            if (!date)
                continue;
            const bool isWholeDay = !shift.was.isDay && formOf(property, client).isDay;
            i_cal_component_remove_property(component, property.get());
            if (isWholeDay)
                addTime(component, kind, date->addDays(shift.before.daysTo(shift.after)), {.isDay = true});
            else
                addTime(component, kind, shift(*date), shift.is);
        }
}

void EvolutionCalendars::applyTimes(const CalendarSpan &span, const Component &component, const Client &client, const Client &target)
{
    Form was{.zone = ownZone()};
    const std::optional<QDateTime> old = moment(component.get(), I_CAL_DTSTART_PROPERTY, client, &was);
    const Form form = knownZone({.isDay = span.isAllDay, .zone = was.isDay ? ownZone() : was.zone}, target);
    if (old) {
        const Shift shift(*old, was, span.start, form);
        shift.moveRules(component.get());
        moveDates(component.get(), shift, client);
    }
    removeAll(component.get(), {I_CAL_DURATION_PROPERTY});
    setTime(component.get(), I_CAL_DTSTART_PROPERTY, span.start, form);
    setTime(component.get(), I_CAL_DTEND_PROPERTY, span.isAllDay ? span.end.addDays(1) : span.end, form);
}

void EvolutionCalendars::applyDue(const CalendarChange::Due &due, const Component &component, const Client &client, const Client &target)
{
    const auto wrapped = held(e_cal_component_new_from_icalcomponent(i_cal_component_clone(component.get())));
    e_cal_component_remove_all_alarms(wrapped.get());
    Form was;
    const std::optional<QDateTime> old = moment(component.get(), I_CAL_DUE_PROPERTY, client, &was),
                                   start = moment(component.get(), I_CAL_DTSTART_PROPERTY, client);
    ICalComponent *task = e_cal_component_get_icalcomponent(wrapped.get());
    removeAll(task, {I_CAL_DUE_PROPERTY, I_CAL_DURATION_PROPERTY});
    if (due.at) {
        const Form form = knownZone({.isDay = !due.hasTime, .zone = ownZone()}, target);
        if (start) // it begins as long before as it did
            setTime(task, I_CAL_DTSTART_PROPERTY, due.at->addSecs(old ? std::min<qint64>(0, old->secsTo(*start)) : 0), form);
        if (old)
            Shift(*old, was, *due.at, form).moveRules(task);
        setTime(task, I_CAL_DUE_PROPERTY, *due.at, form);
        if (due.hasTime) {
            // It goes by the due time, and so along with it to the next date.
            const std::shared_ptr<ECalComponentAlarm> alarm(e_cal_component_alarm_new(), e_cal_component_alarm_free);
            e_cal_component_alarm_set_action(alarm.get(), E_CAL_COMPONENT_ALARM_DISPLAY);
            const auto now = held(i_cal_duration_new_from_int(0));
            e_cal_component_alarm_take_trigger(
                alarm.get(), e_cal_component_alarm_trigger_new_relative(E_CAL_COMPONENT_ALARM_TRIGGER_RELATIVE_END, now.get()));
            const char *title = i_cal_component_get_summary(task);
            e_cal_component_alarm_take_description(alarm.get(), e_cal_component_text_new(title ? title : "", nullptr));
            e_cal_component_add_alarm(wrapped.get(), alarm.get());
        }
    }
    // What it holds now takes the old one's place.
    while (ICalComponent *inner = i_cal_component_get_first_component(component.get(), I_CAL_ANY_COMPONENT)) {
        i_cal_component_remove_component(component.get(), inner);
        g_object_unref(inner);
    }
    removeAll(component.get(), {I_CAL_ANY_PROPERTY});
    for (const Property &property : properties(task, I_CAL_ANY_PROPERTY))
        i_cal_component_take_property(component.get(), i_cal_property_clone(property.get()));
    for (ICalComponent *inner = i_cal_component_get_first_component(task, I_CAL_ANY_COMPONENT); inner;
         inner = i_cal_component_get_next_component(task, I_CAL_ANY_COMPONENT)) {
        i_cal_component_take_component(component.get(), i_cal_component_clone(inner));
        g_object_unref(inner);
    }
}

void EvolutionCalendars::apply(const CalendarChange &change, const Component &component, const Client &client, const Client &target)
{
    ICalComponent *raw = component.get();
    setText(raw, I_CAL_SUMMARY_PROPERTY, change.title);
    setText(raw, I_CAL_DESCRIPTION_PROPERTY, change.notes);
    setText(raw, I_CAL_LOCATION_PROPERTY, change.location);
    setText(raw, I_CAL_URL_PROPERTY, change.link);
    if (change.span)
        applyTimes(*change.span, component, client, target);
    if (change.due)
        applyDue(*change.due, component, client, target);
    if (change.priority) {
        removeAll(raw, {I_CAL_PRIORITY_PROPERTY});
        if (*change.priority)
            i_cal_component_take_property(raw, i_cal_property_new_priority(*change.priority));
    }
    if (change.isDone == true && i_cal_component_get_status(raw) != I_CAL_STATUS_COMPLETED) {
        // A repeating one moves to its next date, which is reckoned from its start. Some programs give it only a due time.
        Form form;
        const std::optional<QDateTime> due = moment(raw, I_CAL_DUE_PROPERTY, client, &form);
        const bool lacksStart = due && properties(raw, I_CAL_DTSTART_PROPERTY).isEmpty();
        if (lacksStart)
            setTime(raw, I_CAL_DTSTART_PROPERTY, *due, form);
        work()([&](auto *cancellable, auto **error) {
            return e_cal_util_mark_task_complete_sync(raw, time_t(-1), client.get(), cancellable, error);
        });
        if (lacksStart)
            removeAll(raw, {I_CAL_DTSTART_PROPERTY});
    } else if (change.isDone == false) {
        removeAll(raw, {I_CAL_COMPLETED_PROPERTY, I_CAL_PERCENTCOMPLETE_PROPERTY, I_CAL_STATUS_PROPERTY});
        i_cal_component_take_property(raw, i_cal_property_new_status(I_CAL_STATUS_NEEDSACTION));
    }
}

QString EvolutionCalendars::create(const Component &component, const Client &client)
{
    char *uid = nullptr;
    work()([&](auto *cancellable, auto **error) {
        return e_cal_client_create_object_sync(client.get(), component.get(), E_CAL_OPERATION_FLAG_NONE, &uid, cancellable, error);
    });
    return taken(uid);
}

// What comes from another calendar keeps its UID, by which its organizer changes and cancels it. But for one of several, where the UID is
// taken, and for what the user has invited others to: their calendars hear that the old one is cancelled.
QString EvolutionCalendars::handOver(const CalendarEntry &entry, bool isWhole, const Component &component, const Client &client)
{
    if (isWhole && (entry.isOthers || entry.people.isEmpty())) {
        try {
            return create(component, client);
        } catch (const GLibFailure &failure) {
            if (failure.domain != E_CAL_CLIENT_ERROR && failure.domain != E_CLIENT_ERROR)
                throw;
        }
    }
    i_cal_component_set_uid(component.get(), taken(e_util_generate_uid()).toUtf8().constData());
    return create(component, client);
}

void EvolutionCalendars::modify(const Component &component, ECalObjModType how, const Client &client)
{
    work()([&](auto *cancellable, auto **error) {
        return e_cal_client_modify_object_sync(client.get(), component.get(), how, E_CAL_OPERATION_FLAG_NONE, cancellable, error);
    });
}

void EvolutionCalendars::erase(const QString &uid, const QString &occurrence, ECalObjModType how, const Client &client)
{
    const QByteArray rid = occurrence.toUtf8();
    work()([&](auto *cancellable, auto **error) {
        return e_cal_client_remove_object_sync(client.get(), uid.toUtf8().constData(), rid.isEmpty() ? nullptr : rid.constData(), how,
            E_CAL_OPERATION_FLAG_NONE, cancellable, error);
    });
}

// What lies on this computer is written a moment after the service has agreed, and a full disk isn't told to anybody.
static void needRoom(const Client &client)
{
    static constexpr qint64 largeCalendar = 10'000'000;
    const QByteArray account = e_source_get_parent(e_client_get_source(E_CLIENT(client.get())));
    const QStorageInfo disk(QString::fromUtf8(e_get_user_data_dir()));
    if (account == "local-stub" && disk.isValid() && disk.bytesAvailable() < largeCalendar)
        throw Failure("The disk is full, so the change wouldn't be kept. The user can make room on it.");
}

CalendarEntry EvolutionCalendars::add(const CalendarList &list, const CalendarChange &entry)
{
    const Client client = this->client(list);
    needRoom(client);
    const Component component = held(i_cal_component_new(components[int(list.kind)]));
    i_cal_component_set_uid(component.get(), taken(e_util_generate_uid()).toUtf8().constData());
    apply(entry, component, client, client);
    const QString uid = create(component, client);
    const std::optional<CalendarEntry> added = this->entry(list.kind, list.id + '/' + uid);
    if (!added)
        throw Failure("What was added to " + list.title + " can't be found there.");
    return *added;
}

Component EvolutionCalendars::master(const QString &uid, const Client &client) const
{
    ICalComponent *master = nullptr;
    work()([&](auto *cancellable, auto **error) {
        return e_cal_client_get_object_sync(client.get(), uid.toUtf8().constData(), nullptr, &master, cancellable, error);
    });
    return held(master);
}

// Who is invited to single dates of an event has only those in the calendar, without the event itself.
bool EvolutionCalendars::hasSingleDates(const QString &uid, const Client &client) const
{
    return e_cal_util_component_is_instance(master(uid, client).get());
}

// One occurrence of a repeating event as a component of its own, in the time zone of the whole, and still with its rules.
Component EvolutionCalendars::instance(const CalendarEntry &entry, ICalComponent *master)
{
    const Client client = this->client(entry.list);
    const Component instance = held(i_cal_component_clone(master));
    Form form;
    const std::optional<QDateTime> start = moment(master, I_CAL_DTSTART_PROPERTY, client, &form);
    const std::optional<CalendarSpan> span = spanOf(master, client);
    if (!start || !span || !entry.occurrence)
        throw Failure("The event has no start.");
    removeAll(instance.get(), {I_CAL_DURATION_PROPERTY});
    setTime(instance.get(), I_CAL_RECURRENCEID_PROPERTY, *entry.occurrence, form);
    setTime(instance.get(), I_CAL_DTSTART_PROPERTY, *entry.occurrence, form);
    const QDateTime end = form.isDay ? entry.occurrence->addDays(span->start.daysTo(span->end) + 1)
                                     : entry.occurrence->addSecs(span->start.secsTo(span->end));
    setTime(instance.get(), I_CAL_DTEND_PROPERTY, end, form);
    return instance;
}

bool EvolutionCalendars::isFirst(const QDateTime &occurrence, ICalComponent *master, const Client &client) const
{
    const std::optional<QDateTime> start = moment(master, I_CAL_DTSTART_PROPERTY, client);
    return !start || *start >= occurrence ||
        std::ranges::none_of(
            occurrences(master, start->addDays(-1), occurrence, client), [&](const CalendarSpan &span) { return span.start < occurrence; });
}

void EvolutionCalendars::keepDates(
    ICalComponent *component, const std::function<bool(const QDateTime &)> &isKept, const Client &client) const
{
    for (const ICalPropertyKind kind : {I_CAL_RDATE_PROPERTY, I_CAL_EXDATE_PROPERTY})
        for (const Property &property : properties(component, kind))
            if (const auto date = momentIn(property, client); date && !isKept(*date))
                i_cal_component_remove_property(component, property.get());
}

// The event ends before the occurrence. The store's own way to do so loses the whole event.
void EvolutionCalendars::endBefore(const QDateTime &occurrence, ICalComponent *master, const Client &client) const
{
    static const QRegularExpression end(";?(COUNT|UNTIL)=[^;]*");
    Form form;
    moment(master, I_CAL_DTSTART_PROPERTY, client, &form);
    const QDateTime last = form.isDay ? occurrence.addDays(-1) : occurrence.addSecs(-1);
    const QString until = form.isDay ? last.toString("yyyyMMdd")
        : form.zone                  ? last.toUTC().toString("yyyyMMddTHHmmssZ")
                                     : last.toString("yyyyMMddTHHmmss");
    changeRules(master, [&](QString &rule) { rule = rule.remove(end) + ";UNTIL=" + until; });
    keepDates(
        master, [&](const QDateTime &date) { return date < occurrence; }, client);
}

// The event begins with the occurrence.
void EvolutionCalendars::beginWith(const QDateTime &occurrence, ICalComponent *instance, ICalComponent *master, const Client &client) const
{
    static const QRegularExpression count("COUNT=(\\d+)");
    const Component whole = held(i_cal_component_clone(master));
    removeAll(whole.get(), {I_CAL_EXDATE_PROPERTY, I_CAL_RDATE_PROPERTY});
    changeRules(instance, [&](QString &rule) {
        if (const auto match = count.match(rule); match.hasMatch()) {
            QList<CalendarSpan> gone =
                occurrences(whole.get(), moment(master, I_CAL_DTSTART_PROPERTY, client)->addDays(-1), occurrence, client);
            gone.removeIf([&](const CalendarSpan &span) { return span.start >= occurrence; });
            rule.replace(match.capturedStart(1), match.capturedLength(1), QString::number(match.captured(1).toInt() - gone.size()));
        }
    });
    keepDates(
        instance, [&](const QDateTime &date) { return date >= occurrence; }, client);
}

static QString occurrenceOf(const Component &instance)
{
    return taken(e_cal_util_component_get_recurid_as_string(instance.get()));
}

static const std::initializer_list<ICalPropertyKind> rules{
    I_CAL_RRULE_PROPERTY, I_CAL_RDATE_PROPERTY, I_CAL_EXDATE_PROPERTY, I_CAL_EXRULE_PROPERTY};

// The event leaves it out from then on, in the way in which its own times are written.
void EvolutionCalendars::eraseOne(const CalendarEntry &entry, const Client &client)
{
    const QString uid = entry.id.section('/', 1);
    const bool isAll = hasSingleDates(uid, client);
    if (const Component own = parsed(entry.component); e_cal_util_component_is_instance(own.get()))
        erase(uid, occurrenceOf(own), E_CAL_OBJ_MOD_THIS, client);
    if (isAll)
        return;
    const Component master = this->master(uid, client);
    Form form;
    moment(master.get(), I_CAL_DTSTART_PROPERTY, client, &form);
    keepDates(
        master.get(), [&](const QDateTime &date) { return date != *entry.occurrence; }, client);
    addTime(master.get(), I_CAL_EXDATE_PROPERTY, *entry.occurrence, form);
    modify(master, E_CAL_OBJ_MOD_ALL, client);
}

// `changed` is given the list and the ID under which it is found afterwards.
void EvolutionCalendars::changeOne(const CalendarEntry &entry, const CalendarChange &change, CalendarEntry &changed)
{
    const Client from = client(entry.list), to = client(changed.list);
    Component component = parsed(entry.component);
    const bool isOne = entry.repeats && entry.occurrence; // of several
    if (isOne && !e_cal_util_component_is_instance(component.get()))
        component = instance(entry, component.get());
    if (isOne)
        removeAll(component.get(), rules);
    apply(change, component, from, to);
    if (from == to)
        return modify(component, isOne ? E_CAL_OBJ_MOD_THIS : E_CAL_OBJ_MOD_ALL, from);

    // It goes only when it has arrived.
    removeAll(component.get(), {I_CAL_RECURRENCEID_PROPERTY});
    knownZones(component.get(), from, to);
    const QString arrived = handOver(entry, !isOne, component, to);
    changed.id = changed.list.id + '/' + arrived;
    try {
        if (isOne)
            eraseOne(entry, from);
        else
            erase(entry.id.section('/', 1), "", E_CAL_OBJ_MOD_ALL, from);
    } catch (const Failure &) {
        finishSteps();
        erase(arrived, "", E_CAL_OBJ_MOD_ALL, to);
        throw;
    }
}

// Those from a time on that were changed by themselves.
QList<Component> EvolutionCalendars::changedOnes(const QString &uid, const QDateTime &from, const Client &client) const
{
    GSList *found = nullptr;
    work()([&](auto *cancellable, auto **error) {
        return e_cal_client_get_objects_for_uid_sync(client.get(), uid.toUtf8().constData(), &found, cancellable, error);
    });
    QList<Component> ones;
    for (GSList *at = found; at; at = at->next) {
        ICalComponent *one = e_cal_component_get_icalcomponent(static_cast<ECalComponent *>(at->data));
        if (const auto when = moment(one, I_CAL_RECURRENCEID_PROPERTY, client); when && *when >= from)
            ones.append(held(i_cal_component_clone(one)));
    }
    g_slist_free_full(found, g_object_unref);
    return ones;
}

void EvolutionCalendars::eraseFollowing(const CalendarEntry &entry, const Client &client)
{
    const QString uid = entry.id.section('/', 1);
    const bool isAll = hasSingleDates(uid, client);
    for (const Component &one : changedOnes(uid, *entry.occurrence, client))
        erase(uid, occurrenceOf(one), E_CAL_OBJ_MOD_THIS, client);
    if (isAll)
        return;
    const Component master = this->master(uid, client);
    endBefore(*entry.occurrence, master.get(), client);
    modify(master, E_CAL_OBJ_MOD_ALL, client);
}

// The later occurrences become an event of their own, unless it is all of them. Those that were changed by themselves stay so.
void EvolutionCalendars::changeFollowing(const CalendarEntry &entry, const CalendarChange &change, CalendarEntry &changed)
{
    const Client from = client(entry.list), to = client(changed.list);
    const QString uid = entry.id.section('/', 1);
    const Component master = this->master(uid, from), later = instance(entry, master.get());
    const QList<Component> ones = changedOnes(uid, *entry.occurrence, from);
    const bool isWhole = isFirst(*entry.occurrence, master.get(), from);
    if (!isWhole)
        beginWith(*entry.occurrence, later.get(), master.get(), from);
    removeAll(later.get(), {I_CAL_RECURRENCEID_PROPERTY});
    apply(change, later, from, to);
    CalendarChange texts = change;
    texts.span.reset();
    if (isWhole && from == to && (ones.isEmpty() || !change.span)) {
        modify(later, E_CAL_OBJ_MOD_ALL, from);
        for (const Component &one : ones) {
            apply(texts, one, from, to);
            modify(one, E_CAL_OBJ_MOD_THIS, from);
        }
        return;
    }

    Form was, form;
    moment(master.get(), I_CAL_DTSTART_PROPERTY, from, &was);
    moment(later.get(), I_CAL_DTSTART_PROPERTY, from, &form);
    knownZones(later.get(), from, to);
    const QString after = handOver(entry, isWhole && from != to, later, to);
    changed.id = changed.list.id + '/' + after;
    try {
        for (const Component &one : ones) {
            i_cal_component_set_uid(one.get(), after.toUtf8().constData());
            apply(texts, one, from, to);
            knownZones(one.get(), from, to);
            if (change.span) {
                // Its place in the new order.
                const Shift shift(*entry.occurrence, was, change.span->start, form);
                const QDateTime start = shift(moment(one.get(), I_CAL_RECURRENCEID_PROPERTY, from).value());
                setTime(one.get(), I_CAL_RECURRENCEID_PROPERTY, start, form);
                setTime(one.get(), I_CAL_DTSTART_PROPERTY, start, form);
                setTime(one.get(), I_CAL_DTEND_PROPERTY,
                    form.isDay ? start.addDays(change.span->start.daysTo(change.span->end) + 1)
                               : start.addSecs(change.span->start.secsTo(change.span->end)),
                    form);
            }
            modify(one, E_CAL_OBJ_MOD_THIS, to);
        }
        if (isWhole)
            erase(uid, "", E_CAL_OBJ_MOD_ALL, from);
        else
            eraseFollowing(entry, from);
    } catch (const Failure &) {
        finishSteps();
        erase(after, "", E_CAL_OBJ_MOD_ALL, to);
        throw;
    }
}

CalendarEntry EvolutionCalendars::change(const CalendarEntry &entry, const CalendarChange &change, bool andFollowing)
{
    CalendarEntry changed = entry;
    changed.list = change.list.value_or(entry.list);
    for (const CalendarList &list : {entry.list, changed.list})
        needRoom(client(list));
    if (andFollowing || changed.list.id != entry.list.id)
        finishSteps();
    if (andFollowing && entry.repeats && entry.occurrence && !hasSingleDates(entry.id.section('/', 1), client(entry.list)))
        changeFollowing(entry, change, changed);
    else
        changeOne(entry, change, changed);

    if (entry.list.kind == CalendarKind::Events) {
        const QDateTime start = change.span ? change.span->start : entry.span.start;
        QList<CalendarEntry> there = events({changed.list}, start, start.addSecs(1));
        there.removeIf([&](const CalendarEntry &event) { return event.id != changed.id || event.span.start != start; });
        const auto same = std::ranges::find(there, changed.occurrence, &CalendarEntry::occurrence); // another may begin then, too
        if (!there.isEmpty())
            return same == there.end() ? there.first() : *same;
    }
    const std::optional<CalendarEntry> there = this->entry(changed.list.kind, changed.id);
    if (!there)
        throw Failure("What was changed can't be found in " + changed.list.title + " any more.");
    return *there;
}

void EvolutionCalendars::remove(const CalendarEntry &entry, bool andFollowing)
{
    const Client client = this->client(entry.list);
    needRoom(client);
    const QString uid = entry.id.section('/', 1);
    if (entry.repeats)
        finishSteps();
    if (!entry.repeats || !entry.occurrence ||
        (andFollowing && !hasSingleDates(uid, client) && isFirst(*entry.occurrence, master(uid, client).get(), client)))
        return erase(uid, "", E_CAL_OBJ_MOD_ALL, client);
    if (andFollowing)
        return eraseFollowing(entry, client);
    eraseOne(entry, client);
}
