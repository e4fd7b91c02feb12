/*
 * Lets tool calls list, add, change and delete the tasks of a calendar store. A call has its
 * arguments checked first, then opens the store and hands both to the function for its tool. For
 * listing, chosen filters and sorts what the store gives and described writes out each entry. For
 * adding and changing, given turns the arguments into a CalendarChange that createReminder or
 * updateReminder completes. The helpers that look up lists and reminders, or check that a list can
 * be written to, throw a Failure before the store is asked to change anything.
 */
#include "Connectors/Desktop/RemindersConnector.h"

#include "Connectors/ConnectorInput.h"
#include "Connectors/Desktop/CalendarDates.h"
#include "Connectors/Desktop/StoreTroubles.h"
#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Platform/Text.h"

#include <QTimeZone>

using Store = CalendarStore;

// Matched exactly, so "Done" with a capital is refused. Leaving it out means the reminders not yet
// done.
static QString shown(const Json &fields)
{
    const QString show = JsonObject::text(fields, "show").value_or("open");
    if (!QStringList{"open", "done", "all"}.contains(show))
        throw Failure("show is open, done or all.");
    return show;
}

// All arguments are parsed before the list is touched. This matters because call also runs it with
// an empty list, only to have wrong arguments fail early; parsing that depended on there being
// reminders would slip past that check.
QList<CalendarEntry> RemindersConnector::chosen(QList<CalendarEntry> reminders, const Json &fields)
{
    const QString show = shown(fields);
    // A bound that isn't given stays empty and filters nothing. The flag asks for the end of the
    // day when only a date is given, so that due_before with 2026-11-10 takes in that day too.
    const auto bound = [&](const char *name, bool endOfDay) {
        const std::optional<QString> text = JsonObject::text(fields, name);
        return text ? std::optional(CalendarDates::parse(*text, endOfDay).at) : std::nullopt;
    };
    const std::optional<QDateTime> after = bound("due_after", false), before = bound("due_before", true);
    const QString search = Text::trimmedOfSpaces(JsonObject::text(fields, "search").value_or(""));
    reminders.removeIf([&](const CalendarEntry &reminder) {
        // The check for a missing due time must stay ahead of the comparisons, which dereference
        // it: as soon as either bound is given, reminders without a due time drop out. The span
        // takes in its start but not its end. From 10:00 to 12:00, one due at 10:00 stays and one
        // due at 12:00 goes.
        return (show != "all" && reminder.isDone != (show == "done")) || ((after || before) && !reminder.due) ||
            (after && *reminder.due < *after) || (before && *reminder.due >= *before) ||
            !ConnectorInput::isIn({reminder.title, reminder.notes}, search);
    });
    // Being stable, the sort keeps the store's order for reminders that compare as equal.
    std::ranges::stable_sort(reminders, [&](const CalendarEntry &left, const CalendarEntry &right) {
        // Latest first: one ticked off on the 12th comes ahead of one from the 9th. With "all",
        // done reminders are sorted by due time among the others.
        if (show == "done")
            return right.doneOn < left.doneOn; // who has no such time goes last
        // Those with a due time come before those without, and the sooner before the later. The
        // title decides only when both are due at the same moment or neither has a due time.
        if (left.due != right.due)
            return left.due && (!right.due || *left.due < *right.due);
        return left.title.toLower().localeAwareCompare(right.title.toLower()) < 0;
    });
    return reminders;
}

// Writes one reminder as a block of indented lines. The id is always among them, since changing
// and deleting find a reminder by it; due time, priority, day done and notes get a line only when
// there is something to tell.
QString RemindersConnector::described(const CalendarEntry &reminder, const QDateTime &now)
{
    QStringList lines{"- " + (reminder.title.isEmpty() ? "(no title)" : reminder.title) + (reminder.isDone ? " (done)" : ""),
        "  id: " + reminder.id, "  list: " + reminder.list.title + (reminder.repeats ? " · repeats" : "")};
    if (reminder.due) {
        // A reminder for a day with no time is compared with the start of today, so it is overdue
        // only once its day has passed. At 15:00 on the 10th, one due on the 10th isn't overdue
        // yet, but one due that day at 14:00 is.
        const bool isOverdue = !reminder.isDone && *reminder.due < (reminder.dueHasTime ? now : now.date().startOfDay());
        lines.append("  due: " + CalendarDates::day(*reminder.due) +
            (reminder.dueHasTime ? ", " + CalendarDates::hour(*reminder.due) : "") + (isOverdue ? " (overdue)" : ""));
    }
    // 1 to 4 read as high, 5 as medium and 6 to 9 as low; 0 or anything outside the range gets no
    // line. The numbers that the priority function gives (1, 5 and 9) therefore read back as the
    // same words.
    if (const int priority = reminder.priority; priority >= 1 && priority <= 9)
        lines.append(QString("  priority: ") + (priority < 5 ? "high" : priority == 5 ? "medium" : "low"));
    if (reminder.isDone && reminder.doneOn)
        lines.append("  done on: " + Text::partsOfTime(*reminder.doneOn, "yMMMd"));
    if (const QString notes = CalendarDates::shortNotes(reminder.notes); !notes.isEmpty())
        lines.append("  notes: " + notes);
    return lines.join('\n');
}

static ConnectorResult listLists(Store &store)
{
    QList<CalendarList> lists = store.lists(CalendarKind::Tasks);
    // The account comes first in the pair, so lists are grouped by account and then sorted by
    // title. This is plain QString order, in which "Zoo" comes before "apple".
    std::ranges::stable_sort(lists, {}, [](const CalendarList &list) { return std::pair(list.account, list.title); });
    QStringList lines;
    for (const CalendarList &list : lists)
        lines.append("- " + list.title + " (account: " + list.account + ')' + (list.isWritable ? "" : ", read-only") +
            (list.isUsual ? ", where new reminders go" : ""));
    return {.text = lines.isEmpty() ? "There are no reminder lists." : lines.join('\n'), .summary = Text::counted(lines.size(), "list")};
}

// Ignores case and takes the first match in the store's order, which also decides between lists
// with the same title. When none matches, the titles gathered on the way go into the message, so
// that the caller can pick a real one.
static CalendarList listNamed(const QString &name, Store &store)
{
    const QList<CalendarList> lists = store.lists(CalendarKind::Tasks);
    QStringList titles;
    for (const CalendarList &list : lists) {
        if (list.title.compare(name, Qt::CaseInsensitive) == 0)
            return list;
        titles.append(list.title);
    }
    throw Failure("There's no list named " + name + ". The lists: " + titles.join(", ") + '.');
}

static ConnectorResult listReminders(Store &store, const Json &fields)
{
    const std::optional<QString> name = JsonObject::text(fields, "list");
    const QList<CalendarEntry> reminders =
        RemindersConnector::chosen(store.entries(name ? QList{listNamed(*name, store)} : store.lists(CalendarKind::Tasks)), fields);
    // Asked for after the entries have been read, and added to the answer whether or not any
    // reminders were found.
    const QString troubles = troublesBelow(store);
    if (reminders.isEmpty())
        return noneOf("reminders", troubles);
    // Taken once, so that every reminder in the answer is judged overdue or not against the same
    // moment.
    const QDateTime now = QDateTime::currentDateTime();
    // With 73 found and room for 50, the first 50 are described and a last line says that 23 more
    // are left, while the summary still counts all 73.
    const qsizetype count = std::min<qsizetype>(reminders.size(), ConnectorInput::limit(fields, 50, 200));
    QStringList blocks;
    for (const CalendarEntry &reminder : reminders.first(count))
        blocks.append(RemindersConnector::described(reminder, now));
    if (const qsizetype left = reminders.size() - count)
        blocks.append("… and " + QString::number(left) + " more. Narrow it to a list, a span of time or some text to see them.");
    // Only the reminders written out count here: one from a subscribed list that fell beyond the
    // limit doesn't mark the answer as outside content.
    return {.text = blocks.join('\n') + troubles,
        .summary = Text::counted(reminders.size(), "reminder"),
        .outsideContent =
            std::ranges::any_of(reminders.first(count), [](const CalendarEntry &reminder) { return reminder.list.isSubscribed; })};
}

// No value means that the priority wasn't given, which differs from "none": that is 0, a value to
// be set. Words are matched in any case, and an unknown one fails.
static std::optional<int> priority(const Json &fields)
{
    static const QHash<QString, int> numbers{{"none", 0}, {"high", 1}, {"medium", 5}, {"low", 9}};
    const std::optional<QString> word = JsonObject::text(fields, "priority");
    if (!word)
        return {};
    const auto found = numbers.find(word->toLower());
    if (found == numbers.end())
        throw Failure("priority is none, low, medium or high.");
    return *found;
}

// What is given of due time, notes and priority.
static CalendarChange given(const Json &fields)
{
    CalendarChange change{.notes = JsonObject::text(fields, "notes")};
    if (const std::optional<QString> text = JsonObject::text(fields, "due")) {
        const QString due = Text::trimmedOfSpaces(*text);
        // Marks the due time as given, though with nothing in it yet. It stays so for "none" or a
        // blank text, which takes the due time away; when the field is left out, this isn't
        // reached and the due time is left alone.
        change.due.emplace();
        if (!due.isEmpty() && due.compare("none", Qt::CaseInsensitive) != 0) {
            const auto [at, isDay] = CalendarDates::parse(due);
            // Drops the seconds, so 14:00:37 becomes 14:00:00. A date alone is kept as a day with
            // no time.
            change.due = CalendarChange::Due{.at = at.addSecs(-at.time().second()), .hasTime = !isDay};
        }
    }
    change.priority = priority(fields);
    return change;
}

// The hint goes between "is read-only" and the full stop, so it has to bring its own punctuation,
// or be empty where no other list would help.
static void writable(const CalendarList &list, const QString &hint)
{
    if (!list.isWritable)
        throw Failure(list.title + " is read-only" + hint + '.');
}

// The change arrives with notes, due time and priority already filled in; the title and the list
// are settled here.
static ConnectorResult createReminder(Store &store, const Json &fields, CalendarChange reminder)
{
    reminder.title = ConnectorInput::needed(fields, "title");
    std::optional<CalendarList> list;
    // A list that is named but doesn't exist fails in listNamed rather than falling back to the
    // usual one. Without a name, the last list marked as usual is taken, and if there is none the
    // caller has to name one.
    if (const std::optional<QString> name = JsonObject::text(fields, "list"))
        list = listNamed(*name, store);
    else
        for (const CalendarList &each : store.lists(CalendarKind::Tasks))
            if (each.isUsual)
                list = each;
    if (!list)
        throw Failure("There's no usual list for new reminders; name one.");
    writable(*list, "; choose another list");
    // What is described is the entry that the store returns, whose id the caller can use in later
    // calls.
    const CalendarEntry added = store.add(*list, reminder);
    return {.text = "Added:\n" + RemindersConnector::described(added, QDateTime::currentDateTime()), .summary = "Added"};
}

// Never returns an empty result: an unknown id fails, with advice to list again.
static CalendarEntry find(const Json &fields, Store &store)
{
    const QString id = ConnectorInput::needed(fields, "id");
    const std::optional<CalendarEntry> reminder = store.entry(CalendarKind::Tasks, id);
    if (!reminder)
        throw Failure("There's no reminder with the id " + id + ". List the reminders again for their ids.");
    return *reminder;
}

// Opens the store itself, since it is called with the arguments alone and not by way of call. Line
// breaks and runs of spaces in the title become single spaces, so that it reads as one line.
QString RemindersConnector::meant(const Json &arguments)
{
    const CalendarEntry reminder = find(arguments, *Store::open("reminders"));
    return Text::first(reminder.title.simplified(), 200) + (reminder.repeats ? " · repeats" : "");
}

static ConnectorResult updateReminder(Store &store, const Json &fields, CalendarChange change)
{
    const CalendarEntry reminder = find(fields, store);
    // A blank title is passed over rather than emptying the one the reminder has.
    if (const std::optional<QString> title = JsonObject::text(fields, "title"); title && !Text::trimmedOfSpaces(*title).isEmpty())
        change.title = title;
    // Only a list with another id counts as a move, so naming the list that the reminder is
    // already in changes nothing about it.
    if (const std::optional<QString> name = JsonObject::text(fields, "list"))
        if (const CalendarList list = listNamed(*name, store); list.id != reminder.list.id)
            change.list = list;
    change.isDone = JsonObject::boolean(fields, "done");
    // Checks the list where the reminder will end up, which is its present one unless it moves. A
    // move takes it out of the old list too, so that one must then be writable as well.
    writable(change.list.value_or(reminder.list), "; choose another list");
    if (change.list)
        writable(reminder.list, "");
    const CalendarEntry changed = store.change(reminder, change, false);
    // done has three states here: left out gives "Changed", true "Ticked off" and false "Put
    // back".
    return {.text = "Changed:\n" + RemindersConnector::described(changed, QDateTime::currentDateTime()),
        .summary = !change.isDone ? "Changed"
            : *change.isDone      ? "Ticked off"
                                  : "Put back"};
}

static ConnectorResult deleteReminder(Store &store, const Json &fields)
{
    // Read before the removal, as the answer still needs the title afterwards.
    const CalendarEntry reminder = find(fields, store);
    writable(reminder.list, "");
    store.remove(reminder, false);
    return {.text = "Deleted " + reminder.title + '.', .summary = "Deleted"};
}

static ConnectorResult call(const QString &tool, const Json &fields)
{
    // A function rather than an opened store, so that an unknown tool or wrong arguments fail
    // before anything is opened. What it returns is a temporary that lasts until the end of the
    // return statement using it, which covers the whole call.
    const auto store = [] { return Store::open("reminders"); };
    if (tool == "list_lists")
        return listLists(*store());
    // What is wrong with the arguments is said before the reminders are looked at.
    if (tool == "list_reminders") {
        // The result is thrown away; this is run for its failures over show, search and the due
        // bounds. Whether a named list exists can't be told until the store is open.
        RemindersConnector::chosen({}, fields);
        return listReminders(*store(), fields);
    }
    if (tool == "create_reminder") {
        // Checked here only to fail early; createReminder reads the title again for its value. The
        // checks of id below work the same way with find.
        ConnectorInput::needed(fields, "title");
        const CalendarChange reminder = given(fields);
        return createReminder(*store(), fields, reminder);
    }
    if (tool == "update_reminder") {
        ConnectorInput::needed(fields, "id");
        const CalendarChange change = given(fields);
        return updateReminder(*store(), fields, change);
    }
    if (tool == "delete_reminder") {
        ConnectorInput::needed(fields, "id");
        return deleteReminder(*store(), fields);
    }
    throw Failure("Reminders has no tool named " + tool + '.');
}

// The names must match those compared in call: a tool listed here without a branch there would be
// offered and then refused as unknown.
static const QList<ConnectorTool> tools{
    {.name = "list_lists",
        .description = "Lists the user's reminder lists, with which one new reminders go to.",
        .inputSchema = R"json({"type": "object", "properties": {}})json"},
    {.name = "list_reminders",
        .description =
            "Lists reminders, each with its id, list, when it's due, priority and notes: those not done, soonest due first, unless "
            "`show` says otherwise. Can be narrowed to one list, to those due in a span of time, or to those holding some text.",
        .inputSchema = R"json({"type": "object", "properties": {
  "list": {"type": "string", "description": "The list's name; every list if left out"},
  "show": {"type": "string", "enum": ["open", "done", "all"], "description": "open (not done) if left out"},
  "due_after": {"type": "string", "description": "Only those due at or after this, e.g. 2026-11-10"},
  "due_before": {"type": "string", "description": "Only those due before this; a date alone takes in that whole day"},
  "search": {"type": "string", "description": "Only those whose title or notes contain this"},
  "limit": {"type": "integer", "description": "How many: 50 if left out, at most 200"}
}})json"},
    {.name = "create_reminder",
        .description = "Adds a reminder, to the list named or the user's usual one. With a due time (not just a day), the user is alerted "
                       "then.",
        .inputSchema = R"json({"type": "object", "properties": {
  "title": {"type": "string"},
  "list": {"type": "string", "description": "The list's name; the user's usual one if left out"},
  "due": {"type": "string", "description": "2026-11-10T14:00, or 2026-11-10 for a day with no time"},
  "notes": {"type": "string"},
  "priority": {"type": "string", "enum": ["none", "low", "medium", "high"]}
}, "required": ["title"]})json"},
    {.name = "update_reminder",
        .description =
            "Changes a reminder: only the fields given. `done` true ticks it off, false puts it back. `due` as \"none\" takes its "
            "due time away.",
        .inputSchema = R"json({"type": "object", "properties": {
  "id": {"type": "string", "description": "The reminder's id, from list_reminders"},
  "title": {"type": "string"},
  "list": {"type": "string", "description": "The list to move it to"},
  "due": {"type": "string", "description": "2026-11-10T14:00, 2026-11-10, or none"},
  "notes": {"type": "string"},
  "priority": {"type": "string", "enum": ["none", "low", "medium", "high"]},
  "done": {"type": "boolean"}
}, "required": ["id"]})json"},
    {.name = "delete_reminder",
        .description = "Deletes a reminder. To tick one off instead, use update_reminder with done true.",
        .inputSchema = R"json({"type": "object", "properties": {"id": {"type": "string"}}, "required": ["id"]})json"},
};

// The time zone is read when the connector is made, so the instructions name the zone of that
// moment.
Connector RemindersConnector::connector()
{
    return {.name = "reminders",
        .title = "Reminders",
        .description = "Use for the user's reminders and to-do lists in Reminders: what's due, and adding, changing or ticking off "
                       "reminders.",
        .instructions = "Due times are in the user's time zone (" + QString::fromUtf8(QTimeZone::systemTimeZoneId()) +
            "). Write them as 2026-11-10T14:00, or 2026-11-10 for a day with no time. Every reminder listed has an id; use it to change, "
            "tick off or delete that reminder. list_reminders shows those not yet done unless asked otherwise. Check with the user before "
            "deleting reminders.",
        .tools = tools,
        .call = call};
}
