/*
 * Lets models list, add, change and delete the user's calendar events. `call` opens the store and
 * picks a function by the tool's name; the function reads its arguments from JSON, works on the
 * store and gives back text for the model. Changes and deletions first look the event up with
 * `find`, then check with `writable` that its calendar takes changes, and only then touch the
 * store. Whatever can't be done is thrown as a `Failure`. IDs tie the calls together: `described`
 * writes them, and `find` takes them apart again.
 */
#include "Connectors/Desktop/CalendarConnector.h"

#include "Connectors/ConnectorInput.h"
#include "Connectors/Desktop/CalendarDates.h"
#include "Connectors/Desktop/StoreTroubles.h"
#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Platform/Text.h"

#include <QTimeZone>
#include <QUrl>

using Store = CalendarStore;

static QString wordOf(CalendarPerson::Answer answer)
{
    // Indexed by the enum's value, so the words have to stay in the order of
    // `CalendarPerson::Answer`, with one for each of its values.
    static constexpr const char *words[] = {"not answered", "accepted", "declined", "maybe", "unknown"};
    return words[int(answer)];
}

// One event as a list item: the title after a dash, the rest indented below it. Title, id, time
// and calendar always have their place; the other fields are left out when empty.
static QString described(const CalendarEntry &event)
{
    static constexpr int longest = 2000; // a whole company may be invited
    QStringList lines{"- " + (event.title.isEmpty() ? "(no title)" : Text::shortened(event.title, longest)),
        "  id: " + CalendarDates::id(event), "  when: " + CalendarDates::words(event.span),
        "  calendar: " + event.list.title + (event.repeats ? " · repeats" : "")};
    const auto add = [&](const QString &name, const QString &text) {
        if (!text.isEmpty())
            lines.append("  " + name + ": " + Text::shortened(text, longest));
    };
    add("location", event.location);
    QStringList people;
    for (const CalendarPerson &person : event.people)
        people.append(person.name + " (" + wordOf(person.answer) + ')');
    add("people", people.join(", "));
    // An organizer is told only for events with people.
    if (!people.isEmpty())
        add("organizer", event.organizer);
    add("link", event.link);
    add("notes", CalendarDates::shortNotes(event.notes));
    return lines.join('\n');
}

// Either is enough: the event's own mark or a subscribed calendar. It decides whether a result is
// flagged as holding outside content.
static bool isOutside(const CalendarEntry &event)
{
    return event.isOthers || event.list.isSubscribed;
}

// Describes the event as the store gave it back, not as it was asked for. That's how the model
// gets the new id when a change of start has made the old one stale.
static ConnectorResult changed(const QString &what, const CalendarEntry &event)
{
    return {.text = what + ":\n" + described(event), .summary = what, .outsideContent = isOutside(event)};
}

static ConnectorResult listCalendars(Store &store)
{
    QList<CalendarList> calendars = store.lists(CalendarKind::Events);
    // Sorts by account first and by title within it, so that the calendars of an account stand
    // together.
    std::ranges::stable_sort(calendars, {}, [](const CalendarList &list) { return std::pair(list.account, list.title); });
    QStringList lines;
    for (const CalendarList &calendar : calendars)
        lines.append("- " + calendar.title + " (account: " + calendar.account + ", id: " + calendar.id + ')' +
            (calendar.isWritable ? "" : ", read-only") + (calendar.isUsual ? ", the default for new events" : ""));
    return {.text = lines.isEmpty() ? "There are no calendars." : lines.join('\n'), .summary = Text::counted(lines.size(), "calendar")};
}

// An id has to match exactly, a title in any letter case. The first match wins, so of two
// calendars with the same title the later one is reached by its id.
static CalendarList calendarNamed(const QString &name, Store &store)
{
    const QList<CalendarList> calendars = store.lists(CalendarKind::Events);
    QStringList titles;
    for (const CalendarList &calendar : calendars) {
        if (calendar.id == name || calendar.title.compare(name, Qt::CaseInsensitive) == 0)
            return calendar;
        titles.append(calendar.title);
    }
    // The titles are told so that the model can correct the name without another call.
    throw Failure("There's no calendar named " + name + ". The calendars: " + titles.join(", ") + '.');
}

static ConnectorResult listEvents(Store &store, const Json &fields)
{
    const QDateTime from = CalendarDates::parse(ConnectorInput::needed(fields, "start")).at;
    // `true` makes a date alone mean the end of that day. So a start and an end of 2026-11-10
    // cover that day instead of failing the check below.
    const QDateTime to = CalendarDates::parse(ConnectorInput::needed(fields, "end"), true).at;
    if (to <= from)
        throw Failure("end must come after start.");
    // 366 days, so that a leap year fits as a whole.
    if (from.secsTo(to) > 366 * 86400)
        throw Failure("List at most a year at a time.");
    const std::optional<QString> name = JsonObject::text(fields, "calendar");
    const QList<CalendarList> calendars = name ? QList{calendarNamed(*name, store)} : store.lists(CalendarKind::Events);
    QList<CalendarEntry> events = store.events(calendars, from, to, true);
    std::ranges::stable_sort(events, {}, [](const CalendarEntry &event) { return event.span.start; });
    if (const QString search = JsonObject::text(fields, "search").value_or(""); !search.isEmpty())
        events.removeIf([&](const CalendarEntry &event) {
            // The search comes before the cut to 200, so matches late in the period aren't lost
            // behind events that don't match.
            return !ConnectorInput::isIn({event.title, event.location, event.notes}, search);
        });

    // Passed on in both cases: with an empty result as well as below a list of events.
    const QString troubles = troublesBelow(store);
    if (events.isEmpty())
        return noneOf("events", troubles);
    static constexpr qsizetype most = 200;
    const QList<CalendarEntry> shown = events.first(std::min(most, events.size()));
    QStringList blocks;
    for (const CalendarEntry &event : shown)
        blocks.append(described(event));
    // Of 250 events, 200 are described and the last line says "… and 50 more", while the summary
    // counts all 250.
    if (const qsizetype left = events.size() - shown.size())
        blocks.append("… and " + QString::number(left) + " more. List a shorter time to see them.");
    // Only the events shown count for the flag, as no text of the others reaches the model.
    return {.text = blocks.join('\n') + troubles,
        .summary = Text::counted(events.size(), "event"),
        .outsideContent = std::ranges::any_of(shown, isOutside)};
}

// Turns an id from a listing back into its event. An id that carries a start names one occurrence,
// which is searched for around that time. Only if it isn't there, or the id has no start, is the
// event looked up by its own id alone.
static CalendarEntry find(const QString &id, Store &store)
{
    const auto [own, start, occurrence] = CalendarDates::splitID(id);
    if (start) {
        // The store is asked for a stretch of time, a day to each side; the line after it keeps
        // only what has this id and begins exactly then.
        QList<CalendarEntry> events = store.events(store.lists(CalendarKind::Events), start->addDays(-1), start->addDays(1));
        events.removeIf([&](const CalendarEntry &event) { return event.id != own || event.span.start != *start; });
        // Several entries may share id and start; `occurrence` tells them apart. If none has it,
        // the first is taken.
        const auto meant = std::ranges::find(events, occurrence, &CalendarEntry::occurrence);
        if (!events.isEmpty())
            return meant == events.end() ? events.first() : *meant;
    }
    // One that doesn't repeat is found wherever it was moved since.
    if (const std::optional<CalendarEntry> event = store.entry(CalendarKind::Events, own); event && (!start || !event->repeats))
        return *event;
    // Also reached for a repeating event whose named occurrence is gone. Taking the event itself
    // would mean changing or deleting another occurrence than the one meant.
    throw Failure("There's no event with the id " + id + ". List the events again for their ids.");
}

QString CalendarConnector::meant(const Json &arguments)
{
    // The store lives only to the end of this statement, which is enough because `find` returns
    // the event by value.
    const CalendarEntry event = find(ConnectorInput::needed(arguments, "id"), *Store::open("calendars"));
    // The title is brought onto one line, so that the second line is surely the time.
    return Text::first(event.title.simplified(), 200) + '\n' + CalendarDates::words(event.span) + (event.repeats ? " · repeats" : "");
}

// Location, notes and link, as far as they are given.
static CalendarChange given(const Json &fields)
{
    // A field that isn't given stays without a value, which differs from one given as an empty
    // text.
    CalendarChange change{.notes = JsonObject::text(fields, "notes"), .location = JsonObject::text(fields, "location")};
    if (const std::optional<QString> text = JsonObject::text(fields, "url")) {
        const QUrl url(*text, QUrl::StrictMode);
        // Only a full address with its scheme is kept. A text such as "page" parses as a relative
        // URL and becomes an empty link, not an absent one.
        change.link = url.isValid() && !url.isRelative() ? *text : "";
    }
    return change;
}

// `hint` goes before the full stop. It's empty where choosing another calendar wouldn't help, as
// when an event has to leave this one.
static void writable(const CalendarList &calendar, const QString &hint)
{
    if (!calendar.isWritable)
        throw Failure(calendar.title + " is read-only" + hint + '.');
}

static CalendarSpan checked(const CalendarSpan &span)
{
    // Equal times pass: an event of one whole day begins and ends at the same midnight.
    if (span.end < span.start)
        throw Failure("end must come after start.");
    return span;
}

// An event of whole days begins and ends at midnight, whatever time was given.
static CalendarSpan span(const QDateTime &start, const QDateTime &end, bool isAllDay)
{
    // With `isAllDay`, 10 November 14:00 to 11 November 09:00 becomes the midnights of the 10th
    // and the 11th, an event of two days, since the last day counts. `startOfDay` also fits days
    // on which the clocks skip midnight.
    return checked(isAllDay ? CalendarSpan{start.date().startOfDay(), end.date().startOfDay(), true} : CalendarSpan{start, end, false});
}

static ConnectorResult createEvent(Store &store, const Json &fields)
{
    CalendarChange event = given(fields);
    event.title = ConnectorInput::needed(fields, "title");
    std::optional<CalendarList> calendar;
    if (const std::optional<QString> name = JsonObject::text(fields, "calendar"))
        calendar = calendarNamed(*name, store);
    else
        for (const CalendarList &each : store.lists(CalendarKind::Events))
            if (each.isUsual)
                calendar = each;
    // Only reached without a name, as `calendarNamed` throws for an unknown one.
    if (!calendar)
        throw Failure("There's no default calendar; name one.");
    const auto [start, isDay] = CalendarDates::parse(ConnectorInput::needed(fields, "start"));
    // `all_day` decides if it's given; otherwise a start that is a date alone makes a whole day.
    const bool isAllDay = JsonObject::boolean(fields, "all_day").value_or(isDay);
    const std::optional<QString> end = JsonObject::text(fields, "end");
    // Without an end, 14:00 gives 14:00 to 15:00, and a whole day ends on the day it starts.
    event.span = span(start, end ? CalendarDates::parse(*end).at : isAllDay ? start : start.addSecs(3600), isAllDay);
    // The last check before the store is touched, so a failure up to here leaves the calendar as
    // it was.
    writable(*calendar, "; choose another calendar");
    return changed("Added", store.add(*calendar, event));
}

// The times that a change leaves an event with. Without an end it stays as long as it was.
static CalendarSpan newSpan(const CalendarSpan &old, const Json &fields)
{
    const std::optional<QString> startText = JsonObject::text(fields, "start"), endText = JsonObject::text(fields, "end");
    const CalendarDates::Read start = startText ? CalendarDates::parse(*startText) : CalendarDates::Read{old.start, old.isAllDay};
    // An explicit `all_day` comes first, then the form of a new start, then what the event was. So
    // a start of 2026-11-10 alone turns an event with hours into a whole day.
    const bool isAllDay = JsonObject::boolean(fields, "all_day").value_or(startText ? start.isDay : old.isAllDay);
    if (endText)
        return span(start.at, CalendarDates::parse(*endText).at, isAllDay);
    // Counts midnights between the two dates: 0 for an event within one day, 2 for whole days from
    // the 10th to the 12th.
    const qint64 days = old.start.daysTo(old.end);
    // Whole days from the 10th to the 12th, moved to the 20th, end on the 22nd.
    if (isAllDay)
        return span(start.at, start.at.addDays(days), true);
    // An event from 14:00 to 15:30, moved to 16:00, ends at 17:30.
    if (!old.isAllDay)
        return span(start.at, start.at.addSecs(old.start.secsTo(old.end)), false);
    // One more day because the last whole day counts: the 10th to the 12th are three days, so a
    // new start on the 20th at 09:00 ends on the 23rd at 09:00. A single day becomes one hour.
    return span(start.at, days ? start.at.addDays(days + 1) : start.at.addSecs(3600), false); // a whole day has no hours to keep
}

static ConnectorResult updateEvent(Store &store, const Json &fields)
{
    const CalendarEntry event = find(ConnectorInput::needed(fields, "id"), store);
    CalendarChange change = given(fields);
    change.title = JsonObject::text(fields, "title");
    // Naming the calendar that the event is in already is no move, so `change.list` stays empty
    // and the store isn't asked for one.
    if (const std::optional<QString> name = JsonObject::text(fields, "calendar"))
        if (const CalendarList calendar = calendarNamed(*name, store); calendar.id != event.list.id)
            change.list = calendar;
    // Without any of the three the span stays unset, so changing a title alone doesn't touch the
    // times.
    if (fields.contains("start") || fields.contains("end") || fields.contains("all_day"))
        change.span = newSpan(event.span, fields);
    // Checks where the event will be: the new calendar, or its own if it stays.
    writable(change.list.value_or(event.list), "; choose another calendar");
    if (change.list)
        writable(event.list, ""); // it has to leave there
    return changed("Changed", store.change(event, change, JsonObject::boolean(fields, "and_following").value_or(false)));
}

static ConnectorResult deleteEvent(Store &store, const Json &fields)
{
    // Looked up before it's removed, as the answer needs its title and the check its calendar.
    const CalendarEntry event = find(ConnectorInput::needed(fields, "id"), store);
    writable(event.list, "");
    store.remove(event, JsonObject::boolean(fields, "and_following").value_or(false));
    return {.text = "Deleted " + event.title + '.', .summary = "Deleted"};
}

static ConnectorResult call(const QString &tool, const Json &fields)
{
    // Opened for each call and held until the tool's function has returned, since these get only a
    // reference.
    const std::shared_ptr<Store> store = Store::open("calendars");
    if (tool == "list_calendars")
        return listCalendars(*store);
    if (tool == "list_events")
        return listEvents(*store, fields);
    if (tool == "create_event")
        return createEvent(*store, fields);
    if (tool == "update_event")
        return updateEvent(*store, fields);
    if (tool == "delete_event")
        return deleteEvent(*store, fields);
    throw Failure("Calendar has no tool named " + tool + '.');
}

// What models are told of each tool. The names have to match those compared in `call`, the
// properties those read from `fields`, and the year and the 200 events the limits in `listEvents`.
// The list is built at program start, so `connector` mustn't be called while other files' static
// objects are still being made.
static const QList<ConnectorTool> tools{
    {.name = "list_calendars",
        .description = "Lists the user's calendars: each one's name, account and id, and whether events can be added to it.",
        .inputSchema = R"json({"type": "object", "properties": {}})json"},
    {.name = "list_events",
        .description = "Lists the events between two times, earliest first, each with its id, time, calendar, location, people and notes. "
                       "Repeating events are listed as their occurrences. At most a year at a time, and 200 events.",
        .inputSchema = R"json({"type": "object", "properties": {
  "start": {"type": "string", "description": "From, e.g. 2026-11-10 or 2026-11-10T09:00"},
  "end": {"type": "string", "description": "Until; a date alone means the end of that day"},
  "calendar": {"type": "string", "description": "Only this calendar, by name or id"},
  "search": {"type": "string", "description": "Only events whose title, location or notes contain this"}
}, "required": ["start", "end"]})json"},
    {.name = "create_event",
        .description = "Adds an event, to the given calendar or the user's default one. Returns it with its id.",
        .inputSchema = R"json({"type": "object", "properties": {
  "title": {"type": "string"},
  "start": {"type": "string", "description": "e.g. 2026-11-10T14:00, or 2026-11-10 for a whole day"},
  "end": {"type": "string", "description": "e.g. 2026-11-10T15:00; an hour after start if left out (or the same day, for a whole day)"},
  "all_day": {"type": "boolean", "description": "A whole-day event; true when start is a date alone"},
  "calendar": {"type": "string", "description": "The calendar's name or id"},
  "location": {"type": "string"},
  "notes": {"type": "string"},
  "url": {"type": "string"}
}, "required": ["title", "start"]})json"},
    {.name = "update_event",
        .description = "Changes an event: only the fields given. For a repeating event, changes the occurrence the id names, and the ones "
                       "after it if and_following is true.",
        .inputSchema = R"json({"type": "object", "properties": {
  "id": {"type": "string", "description": "The event's id, from list_events"},
  "title": {"type": "string"},
  "start": {"type": "string"},
  "end": {"type": "string"},
  "all_day": {"type": "boolean"},
  "calendar": {"type": "string", "description": "Move it to this calendar (name or id)"},
  "location": {"type": "string"},
  "notes": {"type": "string"},
  "url": {"type": "string"},
  "and_following": {"type": "boolean", "description": "Also change the later occurrences of a repeating event"}
}, "required": ["id"]})json"},
    {.name = "delete_event",
        .description =
            "Deletes an event. For a repeating event, deletes the occurrence the id names, and the ones after it if and_following "
            "is true.",
        .inputSchema = R"json({"type": "object", "properties": {
  "id": {"type": "string", "description": "The event's id, from list_events"},
  "and_following": {"type": "boolean", "description": "Also delete the later occurrences of a repeating event"}
}, "required": ["id"]})json"},
};

Connector CalendarConnector::connector()
{
    // The time zone is put in at each call, while the tools are the shared list above. The advice
    // on ids follows from `find`: an id carries its occurrence's start, so it no longer fits once
    // that start is changed.
    return {.name = "calendar",
        .title = "Calendar",
        .description = "Use for the user's events in Calendar: what's on, when they're free, and adding, moving or removing events.",
        .instructions = "Times are in the user's time zone (" + QString::fromUtf8(QTimeZone::systemTimeZoneId()) +
            ") unless they carry an offset. Write them as 2026-11-10T14:00, or 2026-11-10 for a whole day. Every event listed has an id; "
            "use "
            "it to change or delete that event. A repeating event's id names one occurrence, and changing an event's start changes its id: "
            "use the one returned. Check with the user before deleting events, or changing ones other people are invited to.",
        .tools = tools,
        .call = call};
}
