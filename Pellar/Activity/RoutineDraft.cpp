#include "Activity/RoutineDraft.h"

#include "Platform/Failure.h"

#include <algorithm>

const QList<int> &RoutineDraft::spans()
{
    static const QList<int> spans{1, 2, 3, 4, 6, 8, 12};
    return spans;
}

const QStringList &RoutineDraft::weekdayNames()
{
    static const QStringList names{"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
    return names;
}

const QList<int> &RoutineDraft::limits()
{
    static const QList<int> limits{5, 10, 15, 30, 45, 60, 90, 120};
    return limits;
}

QString RoutineDraft::words(int limit)
{
    if (limit < 60 || limit % 30)
        return QString::number(limit) + (limit == 1 ? " minute" : " minutes");
    return QString::number(limit / 60) + (limit % 60 ? "½" : "") + (limit == 60 ? " hour" : " hours");
}

RoutineDraft::RoutineDraft() :
    hour(8), weekday(1), day(1), every(2), date(QDateTime::currentDateTime().addSecs(3600)), missed(Routine::Missed::Run),
    limit(Routines::usualLimit), timeZone(QTimeZone::systemTimeZone())
{
    date.setTime({date.time().hour(), date.time().minute()}); // as the form shows it
}

static std::optional<int> wholeNumber(const QString &text)
{
    bool isNumber = false;
    const int number = text.toInt(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

// Puts an everyday schedule into the draft that seems to have the runs of the expression. False when there is none.
static bool takeEveryday(RoutineDraft &draft, const QString &expression)
{
    const QStringList parts = expression.toLower().split(' ', Qt::SkipEmptyParts);
    const std::optional<int> minute = wholeNumber(parts.value(0));
    if (parts.size() != 5 || !minute || parts[3] != "*")
        return false;
    draft.minute = *minute;
    const QString &hour = parts[1], &day = parts[2], &weekday = parts[4];
    if (const std::optional<int> number = wholeNumber(hour)) {
        draft.hour = *number;
        if (day == "*" && weekday == "*") {
            draft.kind = ScheduleKind::Daily;
        } else if (day == "*" && (weekday == "1-5" || weekday == "mon-fri")) {
            draft.kind = ScheduleKind::Weekdays;
        } else if (day == "*") {
            const auto isNamed = [&](const QString &name) { return name.left(3).toLower() == weekday; };
            const auto &names = RoutineDraft::weekdayNames();
            const qsizetype named = std::ranges::find_if(names, isNamed) - names.begin();
            const std::optional<int> number = named < names.size() ? std::optional(int(named)) : wholeNumber(weekday);
            if (!number)
                return false;
            draft.kind = ScheduleKind::Weekly;
            draft.weekday = *number % 7;
        } else {
            const std::optional<int> date = wholeNumber(day);
            if (weekday != "*" || !date)
                return false;
            draft.kind = ScheduleKind::Monthly;
            draft.day = *date;
        }
        return true;
    }
    const std::optional<int> step = hour == "*" ? 1 : hour.startsWith("*/") ? wholeNumber(hour.mid(2)) : std::nullopt;
    if (day != "*" || weekday != "*" || !step)
        return false;
    draft.kind = ScheduleKind::Hourly;
    draft.every = *step;
    return true;
}

static bool hasRunsOf(const Schedule &schedule, const RoutineDraft &draft, const QDateTime &now)
{
    if (!RoutineDraft::spans().contains(draft.every) || draft.day < 1 || draft.day > 28)
        return false;
    try {
        return draft.schedule().upcoming(12, now) == schedule.upcoming(12, now);
    } catch (const Failure &) {
        return false;
    }
}

RoutineDraft::RoutineDraft(const Routine &routine, const QDateTime &now) : RoutineDraft()
{
    name = routine.name;
    agent = routine.agent;
    prompt = routine.prompt;
    missed = routine.missed;
    limit = routine.limit;
    project = routine.project;
    timeZone = routine.schedule.timeZone;
    if (routine.schedule.once) {
        kind = ScheduleKind::Once;
        date = *routine.schedule.once;
        return;
    }
    if (RoutineDraft everyday = *this; takeEveryday(everyday, routine.schedule.expression) && hasRunsOf(routine.schedule, everyday, now)) {
        *this = everyday;
        return;
    }
    kind = ScheduleKind::Custom;
    custom = routine.schedule.expression;
}

Schedule RoutineDraft::schedule() const
{
    const auto repeated = [this](const QString &form, int value = 0) {
        return Schedule::read(
            QString(form).replace('M', QString::number(minute)).replace('H', QString::number(hour)).replace('N', QString::number(value)),
            timeZone);
    };
    switch (kind) {
    case ScheduleKind::Daily:
        return repeated("M H * * *");
    case ScheduleKind::Weekdays:
        return repeated("M H * * 1-5");
    case ScheduleKind::Weekly:
        return repeated("M H * * N", weekday);
    case ScheduleKind::Monthly:
        return repeated("M H N * *", day);
    case ScheduleKind::Hourly:
        return every == 1 ? repeated("M * * * *") : repeated("M */N * * *", every);
    case ScheduleKind::Once:
        return Schedule::single(date, timeZone);
    case ScheduleKind::Custom:
        return Schedule::read(custom, timeZone);
    }
    return {};
}

QString RoutineDraft::problem(const QDateTime &now) const
{
    try {
        const Schedule schedule = this->schedule();
        const std::optional<std::chrono::seconds> gap = schedule.smallestGap(60, now);
        if (gap && *gap < Schedule::leastGap)
            return QString("Runs would be %1 minutes apart. The least is 15.").arg(gap->count() / 60);
        return schedule.next(now) ? QString() : "That time has passed.";
    } catch (const Failure &failure) {
        return failure.message();
    }
}

std::optional<RoutineDraft::Preview> RoutineDraft::preview(const QDateTime &now) const
{
    if (!problem(now).isEmpty())
        return {};
    const Schedule schedule = this->schedule();
    return Preview{schedule.inWords(), schedule.upcoming(3, now)};
}

static bool isFilled(const RoutineDraft &draft)
{
    return !draft.name.trimmed().isEmpty() && !draft.prompt.trimmed().isEmpty();
}

bool RoutineDraft::canAdd(const QDateTime &now) const
{
    return isFilled(*this) && problem(now).isEmpty();
}

bool RoutineDraft::changesSchedule(const Routine &routine, const QDateTime &now) const
{
    try {
        return schedule() != RoutineDraft(routine, now).schedule();
    } catch (const Failure &) {
        return true;
    }
}

bool RoutineDraft::canSave(const Routine &over, const QDateTime &now) const
{
    return isFilled(*this) && (!changesSchedule(over, now) || problem(now).isEmpty());
}

void RoutineDraft::apply(Routine &current, const Routine &over, const QDateTime &now) const
{
    const RoutineDraft before(over, now);
    const auto take = [&](auto RoutineDraft::*field, auto &into) {
        if (this->*field != before.*field)
            into = this->*field;
    };
    take(&RoutineDraft::name, current.name);
    take(&RoutineDraft::agent, current.agent);
    take(&RoutineDraft::prompt, current.prompt);
    take(&RoutineDraft::missed, current.missed);
    take(&RoutineDraft::limit, current.limit);
    take(&RoutineDraft::project, current.project);
    current.name = current.name.trimmed();
    current.limit = std::max(current.limit, 1);
    if (changesSchedule(over, now))
        current.schedule = schedule();
}

void RoutineDraft::follow(const Routine &current, const Routine &over, const QDateTime &now)
{
    const RoutineDraft before(over, now), latest(current, now);
    RoutineDraft followed = changesSchedule(over, now) ? *this : latest;
    const auto take = [&](auto RoutineDraft::*field) { followed.*field = this->*field == before.*field ? latest.*field : this->*field; };
    take(&RoutineDraft::name);
    take(&RoutineDraft::agent);
    take(&RoutineDraft::prompt);
    take(&RoutineDraft::missed);
    take(&RoutineDraft::limit);
    take(&RoutineDraft::project);
    *this = followed;
}
