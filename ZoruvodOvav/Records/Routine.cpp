#include "Records/Routine.h"

#include "Formats/Dates.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Records/Project.h"
#include "Records/RecordFile.h"
#include "Records/Workspace.h"

#include <algorithm>

static QString projectIn(const QString &text)
{
    return (text.startsWith(Project::mark) ? text.mid(2) : text).toLower();
}

static Schedule scheduleOf(const Frontmatter &record)
{
    const QString zone = record.text("timezone"), once = record.text("once");
    const std::optional<QTimeZone> timeZone = zone.isEmpty() ? QTimeZone::systemTimeZone() : Schedule::zoneNamed(zone);
    if (!timeZone)
        throw Failure('"' + zone + R"(" isn't a time zone ("America/Tijuana" is one).)");
    if (once.isEmpty())
        return Schedule::read(record.text("schedule"), *timeZone);
    const std::optional<QDateTime> time = Dates::read(once);
    if (!time || !once.contains('T')) // a day alone doesn't say when
        throw Failure('"' + once + R"(" isn't a time ("2026-12-01T09:00:00Z" is one).)");
    return Schedule::single(*time, *timeZone);
}

static QDateTime wholeSeconds(const QDateTime &time)
{
    return QDateTime::fromSecsSinceEpoch(time.toSecsSinceEpoch(), Qt::UTC);
}

static Routine routineOf(const QString &folder)
{
    Routine routine{.handle = folder.section('/', -1), .folder = folder};
    if (!Agents::isValid(routine.handle))
        throw Failure("a handle needs lowercase letters, numbers and single hyphens.");
    const std::optional<Frontmatter> record = RecordFile::read(routine.file());
    if (!record)
        throw Failure("ROUTINE.md can't be read, or has no frontmatter (the --- block with its settings).");
    const auto text = [&](const char *key, const QString &usual = {}) {
        const QString text = record->text(key);
        return text.isEmpty() ? usual : text;
    };
    routine.schedule = scheduleOf(*record);
    routine.prompt = RecordFile::withoutComments(record->body);
    if (routine.prompt.isEmpty())
        throw Failure("it has nothing to ask (the prompt goes under the settings).");
    routine.name = text("name", routine.handle);
    routine.agent = RecordFile::handleIn(text("agent"));
    routine.missed = valueNamed<Routine::Missed>(text("missed").toLower()).value_or(Routine::Missed::Run);
    routine.limit = text("limit").toInt();
    if (routine.limit < 1)
        routine.limit = Routines::usualLimit;
    routine.isPaused = QStringList{"true", "yes"}.contains(text("paused").toLower());
    routine.pausedBecause = text("pausedBecause");
    routine.project = projectIn(text("project"));
    routine.madeBy = text("by", "you");
    // Runs are due from then on: without its date a routine would have missed all that ever were.
    routine.created = Dates::read(text("created")).value_or(wholeSeconds(QFileInfo(routine.file()).lastModified()));
    return routine;
}

QString Routines::folder()
{
    return Workspaces::current().folder + "/routines";
}

Routine Routines::read(const QString &folder)
{
    const QString own = Files::resolved(folder);
    try {
        return routineOf(own);
    } catch (const Failure &problem) {
        throw Failure("The routine " + own.section('/', -1) + ": " + problem.message());
    }
}

RoutineCatalog Routines::discover(const QString &folder)
{
    RoutineCatalog catalog;
    catalog.routines = RecordFile::all(folder, "ROUTINE.md", read, catalog.problems);
    return catalog;
}

std::optional<Routine> Routines::named(const QString &handle, const QString &folder)
{
    return RecordFile::named(handle.toLower(), folder, read);
}

QList<Routine> Routines::done(const Agent &agent, const QString &folder)
{
    QList<Routine> routines = discover(folder).routines;
    routines.removeIf(
        [&](const Routine &routine) { return routine.agent != agent.handle && !(routine.agent.isEmpty() && agent.isChiefOfStaff); });
    return routines;
}

std::optional<QDateTime> Routines::next(const Routine &routine, const QDateTime &after)
{
    return routine.isPaused ? std::nullopt : routine.schedule.next(after);
}

void Routines::check(const Routine &routine, const QDateTime &now)
{
    if (routine.name.isEmpty())
        throw Failure("A routine needs a name.");
    if (routine.prompt.isEmpty())
        throw Failure("A routine needs something to ask: what's to be done each time.");
    const std::optional<std::chrono::seconds> gap = routine.schedule.smallestGap(60, now);
    if (gap && *gap < Schedule::leastGap)
        throw Failure(QString("That schedule has runs %1 minutes apart. The least is 15 minutes.").arg(gap->count() / 60));
}

Routine Routines::create(const New &wanted, const QDateTime &now, const QString &folder)
{
    const QString name = wanted.name.trimmed(), handle = wanted.handle ? wanted.handle->toLower() : Agents::handle(name);
    if (!Agents::isValid(handle))
        throw Failure('"' + name + R"(" can't name a routine: it needs letters or numbers to make a handle from.)");
    const Routine routine{.handle = handle,
        .name = name,
        .agent = RecordFile::handleIn(wanted.agent),
        .prompt = wanted.prompt.trimmed(),
        .schedule = wanted.schedule,
        .missed = wanted.missed,
        .limit = std::max(wanted.limit, 1),
        .project = projectIn(wanted.project),
        .madeBy = wanted.madeBy,
        .created = wholeSeconds(now),
        .folder = Files::resolved(folder + '/' + handle)};
    if (QFileInfo::exists(routine.file())) // also one that can't be read
        throw Failure("There's already a routine called " + handle + '.');
    check(routine, now);
    Files::makeFolder(routine.folder);
    Files::write(routine.file(), text(routine).toUtf8());
    return routine;
}

void Routines::save(const Routine &routine, const QDateTime &now)
{
    check(routine, now);
    const Routine earlier = read(routine.folder);
    Files::write(routine.file(), text(routine).toUtf8());
    if (earlier.schedule == routine.schedule)
        return;
    // Runs of the new schedule that would have been before the change weren't missed.
    State state = Routines::state(routine);
    state.handled = std::max(state.handled.value_or(now), now);
    write(state, routine);
}

Routine Routines::setPaused(bool isPaused, const Routine &routine, const QString &because, const QDateTime &now)
{
    Routine changed = read(routine.folder); // others may have changed it since the caller read it
    changed.isPaused = isPaused;
    changed.pausedBecause = isPaused ? because : QString();
    Files::write(changed.file(), text(changed).toUtf8());
    if (!isPaused)
        write({.handled = now}, changed);
    return changed;
}

void Routines::remove(const Routine &routine)
{
    Files::trash(routine.folder);
}

QString Routines::text(const Routine &routine)
{
    const Schedule &schedule = routine.schedule;
    QStringList lines{"---"};
    lines += Frontmatter::line("name", routine.name);
    if (!routine.agent.isEmpty())
        lines += Frontmatter::line("agent", routine.agent);
    lines += schedule.once ? "once: " + Dates::written(*schedule.once) : "schedule: " + Frontmatter::quoted(schedule.expression);
    lines += Frontmatter::line("timezone", QString::fromUtf8(schedule.timeZone.id()));
    if (routine.missed == Routine::Missed::Skip)
        lines += "missed: " + nameOf(routine.missed);
    if (routine.limit != usualLimit)
        lines += "limit: " + QString::number(routine.limit);
    if (!routine.project.isEmpty())
        lines += Frontmatter::line("project", routine.project);
    if (routine.isPaused)
        lines += "paused: true";
    if (!routine.pausedBecause.isEmpty())
        lines += Frontmatter::line("pausedBecause", routine.pausedBecause);
    lines += {"by: " + Frontmatter::quoted(routine.madeBy), "created: " + Dates::written(routine.created), "---", "", routine.prompt, ""};
    return lines.join('\n');
}

static QString stateFile(const Routine &routine)
{
    return routine.folder + "/state.json";
}

Routines::State Routines::state(const Routine &routine)
{
    const Json json = RecordFile::json(stateFile(routine));
    return {.handled = Dates::read(JsonObject::text(json, "handled").value_or("")),
        .failures = int(JsonObject::integer(json, "failures").value_or(0))};
}

void Routines::write(const State &state, const Routine &routine)
{
    Json json{{"failures", state.failures}};
    if (state.handled)
        json["handled"] = Dates::written(*state.handled);
    Files::write(stateFile(routine), JsonText::compact(json));
}
