#include "Records/Schedule.h"

#include "Formats/Frontmatter.h"
#include "Platform/Failure.h"
#include "Platform/Text.h"

#include <QFileInfo>
#include <QLocale>
#include <QMap>
#include <algorithm>
#include <unicode/timezone.h>

namespace {

// One of the five parts.
struct Part {
    QString word;
    int low;
    int high;
    QStringList names{};
    int firstName = 0; // the value of the first name
};

}

static const QList<Part> &parts()
{
    static const QList<Part> parts{
        {"minute", 0, 59},
        {"hour", 0, 23},
        {"day of the month", 1, 31},
        {"month", 1, 12, {"jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"}, 1},
        {"day of the week", 0, 7, {"sun", "mon", "tue", "wed", "thu", "fri", "sat"}},
    };
    return parts;
}

static int numberIn(const QString &text, const Part &part)
{
    if (const qsizetype name = text.size() < 3 ? -1 : part.names.indexOf(text.left(3).toLower()); name >= 0)
        return int(name) + part.firstName;
    bool isNumber = false;
    const int number = text.toInt(&isNumber);
    if (!isNumber || number < part.low || number > part.high)
        throw Failure(
            QString(R"("%1" isn't a %2: it's %3 to %4.)").arg(text, part.word, QString::number(part.low), QString::number(part.high)));
    return number;
}

static QSet<int> valuesIn(const QString &text, const Part &part)
{
    QSet<int> values;
    for (const QString &item : text.split(',')) {
        const QStringList pieces = item.split('/');
        const QString &span = pieces.first();
        if (pieces.size() > 2 || span.isEmpty())
            throw Failure(QString(R"("%1" can't be read as a %2.)").arg(text, part.word));
        const bool hasStep = pieces.size() == 2;
        const int step = hasStep ? pieces[1].toInt() : 1;
        if (step < 1)
            throw Failure('"' + item + R"(": what follows the / is how many to step by, 1 or more.)");

        int from = part.low, to = part.high;
        if (const qsizetype hyphen = span.indexOf('-'); hyphen > 0) {
            from = numberIn(span.left(hyphen), part);
            to = numberIn(span.mid(hyphen + 1), part);
            if (to < from)
                throw Failure('"' + span + R"(": a range goes from the lower to the higher.)");
        } else if (span != "*") {
            from = numberIn(span, part);
            to = hasStep ? part.high : from;
        }
        for (qint64 value = from; value <= to; value += step)
            values.insert(int(value));
    }
    return values;
}

static QList<int> sorted(const QSet<int> &values)
{
    QList<int> list = values.values();
    std::ranges::sort(list);
    return list;
}

QTimeZone Schedule::zone(const QString &name)
{
    if (name.isEmpty())
        return QTimeZone::systemTimeZone();
    UErrorCode status = U_ZERO_ERROR;
    UBool isKnown = false;
    icu::UnicodeString canonical;
    icu::TimeZone::getCanonicalID(icu::UnicodeString::fromUTF8(name.toStdString()), canonical, isKnown, status);
    const QTimeZone zone(name.toUtf8());
    // A short name such as "PST" is known too, but has no rules of its own here: it would run as UTC.
    const bool hasRules = isKnown && QFileInfo("/usr/share/zoneinfo/" + name).isFile();
    if (!zone.isValid() || !(hasRules || QTimeZone::isTimeZoneIdAvailable(zone.id())))
        throw Failure('"' + name + R"(" isn't a time zone ("America/Tijuana" is one).)");
    return zone;
}

Schedule Schedule::read(const QString &cron, const QTimeZone &timeZone)
{
    static const QMap<QString, QString> named{{"@hourly", "0 * * * *"}, {"@daily", "0 0 * * *"}, {"@midnight", "0 0 * * *"},
        {"@weekly", "0 0 * * 0"}, {"@monthly", "0 0 1 * *"}, {"@yearly", "0 0 1 1 *"}, {"@annually", "0 0 1 1 *"}};
    const QString text = Frontmatter::oneLine(cron);
    const QStringList written = named.value(text.toLower(), text).split(' ', Qt::SkipEmptyParts);
    if (written.size() != parts().size())
        throw Failure(QString("A schedule has five parts: minute, hour, day of the month, month and day of the week "
                              R"(("0 8 * * 1-5" is 8:00 on weekdays). "%1" has %2.)")
                          .arg(text, QString::number(written.size())));
    QList<QSet<int>> values;
    for (qsizetype at = 0; at < written.size(); ++at)
        values.append(valuesIn(written[at], parts()[at]));
    if (values[4].remove(7))
        values[4].insert(0);
    return {.expression = written.join(' '),
        .timeZone = timeZone,
        .minutes = sorted(values[0]),
        .hours = sorted(values[1]),
        .days = values[2],
        .months = values[3],
        .weekdays = values[4],
        .anyDay = written[2].startsWith('*'),
        .anyWeekday = written[4].startsWith('*')};
}

Schedule Schedule::single(const QDateTime &time, const QTimeZone &timeZone)
{
    return {.once = time, .timeZone = timeZone};
}

bool Schedule::isOn(const QDate &day) const
{
    if (!months.contains(day.month()))
        return false;
    const bool isDay = days.contains(day.day()), isWeekday = weekdays.contains(day.dayOfWeek() % 7);
    return anyDay || anyWeekday ? isDay && isWeekday : isDay || isWeekday;
}

// The moment of a local time. One that the clocks pass over is as much later as they jump.
static QDateTime momentOf(const QDate &day, const QTime &time, const QTimeZone &timeZone)
{
    const QDateTime moment(day, time, timeZone);
    return moment.isValid() ? moment : QDateTime::fromMSecsSinceEpoch(moment.toMSecsSinceEpoch(), timeZone);
}

std::optional<QDateTime> Schedule::next(const QDateTime &after) const
{
    if (once)
        return *once > after ? once : std::nullopt;
    if (expression.isEmpty())
        return {};
    const QDate first = after.toTimeZone(timeZone).date();
    for (int past = 0; past < 1830; ++past) { // five years and a few days: the 29th of February comes at least every eight
        const QDate day = first.addDays(past);
        if (!isOn(day))
            continue;
        std::optional<QDateTime> earliest; // where the clocks change, a later hour can come first
        for (const int hour : hours)
            for (const int minute : minutes)
                if (const QDateTime run = momentOf(day, QTime(hour, minute), timeZone); run > after && (!earliest || run < *earliest))
                    earliest = run;
        if (earliest)
            return earliest;
    }
    return {};
}

QList<QDateTime> Schedule::upcoming(int count, const QDateTime &after) const
{
    QList<QDateTime> runs;
    while (runs.size() < count) {
        const std::optional<QDateTime> run = next(runs.isEmpty() ? after : runs.last());
        if (!run)
            break;
        runs.append(*run);
    }
    return runs;
}

std::optional<std::chrono::seconds> Schedule::smallestGap(int among, const QDateTime &after) const
{
    std::optional<std::chrono::seconds> smallest;
    std::optional<QDateTime> run = next(after);
    for (int seen = 1; run && seen < std::max(among, 2) && (!smallest || *smallest >= leastGap); ++seen) {
        const std::optional<QDateTime> later = next(*run);
        if (later)
            smallest = std::min(smallest.value_or(std::chrono::seconds::max()), std::chrono::seconds(run->secsTo(*later)));
        run = later;
    }
    return smallest;
}

static QString clockTime(int hour, int minute)
{
    return QString("%1:%2 %3").arg(hour % 12 ? hour % 12 : 12).arg(minute, 2, 10, QChar('0')).arg(hour < 12 ? "AM" : "PM");
}

static QString ordinal(int number)
{
    const int last = number % 100 / 10 == 1 ? 0 : number % 10;
    return QString::number(number) + (last == 1 ? "st" : last == 2 ? "nd" : last == 3 ? "rd" : "th");
}

// How many to step by in a part such as "*/5". Nothing when the last step of the whole is shorter than the others.
static std::optional<int> stepOf(const QString &part, int whole)
{
    const int step = part.startsWith("*/") ? part.mid(2).toInt() : 0;
    return step > 0 && whole % step == 0 ? std::optional(step) : std::nullopt;
}

static QString daysInWords(const QSet<int> &weekdays)
{
    if (weekdays == QSet{1, 2, 3, 4, 5})
        return "weekday";
    if (weekdays == QSet{0, 6})
        return "Saturday and Sunday";
    static const QStringList names{"Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday"};
    QStringList days;
    for (int day = 1; day <= 7; ++day)
        if (weekdays.contains(day % 7))
            days.append(names[day - 1]);
    return Text::andList(days);
}

QString Schedule::sentence() const
{
    const QStringList written = expression.split(' ');
    const bool isAnyMonth = written[3] == "*", isAnyDay = written[2] == "*", isAnyWeekday = written[4] == "*";
    const bool isDaily = isAnyMonth && isAnyDay && isAnyWeekday;
    const int minute = minutes.first();
    if (isDaily && written[1] == "*") {
        if (const std::optional<int> step = stepOf(written[0], 60))
            return QString("Every %1 minutes").arg(*step);
        if (minutes.size() == 1)
            return minute ? QString("Every hour, at %1 past").arg(minute) : "Every hour, on the hour";
    }
    if (const std::optional<int> step = stepOf(written[1], 24); step && isDaily && minutes.size() == 1)
        return QString("Every %1 hours").arg(*step) + (minute ? QString(", at %1 past").arg(minute) : QString());
    if (isAnyMonth && minutes.size() == 1 && hours.size() == 1) {
        const QString time = clockTime(hours.first(), minute);
        if (isDaily)
            return "Every day at " + time;
        if (isAnyDay)
            return "Every " + daysInWords(weekdays) + " at " + time;
        if (isAnyWeekday && days.size() == 1)
            return "On the " + ordinal(*days.begin()) + " of every month at " + time;
    }
    return "On the schedule " + expression;
}

QString Schedule::inWords() const
{
    if (!once && expression.isEmpty())
        return "Never";
    const QString zone = timeZone.id() == QTimeZone::systemTimeZoneId() ? QString() : " (" + QString::fromUtf8(timeZone.id()) + ')';
    if (!once)
        return sentence() + zone;
    const QDateTime time = once->toTimeZone(timeZone);
    return "Once, on " + QLocale(QLocale::English, QLocale::UnitedStates).toString(time.date(), "MMMM d, yyyy") + " at " +
        clockTime(time.time().hour(), time.time().minute()) + zone;
}
