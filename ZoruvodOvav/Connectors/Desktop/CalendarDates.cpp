#include "Connectors/Desktop/CalendarDates.h"

#include "Platform/Failure.h"
#include "Platform/Text.h"

#include <QRegularExpression>

// A time with its own time zone; nothing for any other text.
static std::optional<QDateTime> withZone(const QString &text)
{
    static const QRegularExpression pattern(
        QRegularExpression::anchoredPattern("(\\d{4}-\\d\\d-\\d\\dT\\d\\d:\\d\\d)(:\\d\\d)?(?:Z|([+-])(\\d\\d):?(\\d\\d))"));
    const QRegularExpressionMatch match = pattern.match(text);
    if (!match.hasMatch())
        return {};
    QDateTime time = QDateTime::fromString(match.captured(1) + (match.captured(2).isEmpty() ? ":00" : match.captured(2)), Qt::ISODate);
    if (!time.isValid())
        return {};
    const int seconds = match.captured(4).toInt() * 3600 + match.captured(5).toInt() * 60;
    time.setOffsetFromUtc(match.captured(3) == "-" ? -seconds : seconds);
    return time.toLocalTime();
}

CalendarDates::Read CalendarDates::parse(const QString &written, bool endOfDay)
{
    const QString text = Text::trimmedOfSpaces(written);
    if (const std::optional<QDateTime> time = withZone(text))
        return {*time};
    static const QRegularExpression pattern(
        QRegularExpression::anchoredPattern("(\\d{4})-(\\d{1,2})-(\\d{1,2})(?:[T ](\\d{1,2}):(\\d{2})(?::(\\d{2}))?)?"));
    const QRegularExpressionMatch match = pattern.match(text);
    if (!match.hasMatch())
        throw Failure(text + " isn't a time the calendar can read. Write 2026-11-10T14:00, or 2026-11-10 for a whole day.");
    const auto number = [&](int part) { return match.captured(part).toInt(); };
    const QDate day(number(1), number(2), number(3));
    const bool isDay = match.captured(4).isEmpty();
    const QTime time(number(4), number(5), number(6));
    if (!day.isValid() || !time.isValid())
        throw Failure(text + " isn't a real date.");
    if (isDay)
        return {day.addDays(endOfDay).startOfDay(), true};
    // An hour that the clocks leave out is the one after it.
    const QDateTime at(day, time);
    return {at.isValid() ? at : QDateTime(day, time.addSecs(3600))};
}

QString CalendarDates::format(const QDateTime &time)
{
    const int offset = time.offsetFromUtc(), minutes = std::abs(offset) / 60;
    const QString local = time.toString("yyyy-MM-ddTHH:mm:ss");
    return offset == 0 ? local + 'Z' : local + QString::asprintf("%c%02d%02d", offset < 0 ? '-' : '+', minutes / 60, minutes % 60);
}

QString CalendarDates::id(const CalendarEntry &event)
{
    const QString id = event.id + '@' + format(event.span.start);
    return event.occurrence && *event.occurrence != event.span.start ? id + '@' + format(*event.occurrence) : id;
}

CalendarDates::ID CalendarDates::splitID(const QString &id)
{
    const qsizetype at = id.lastIndexOf('@');
    const std::optional<QDateTime> last = at < 0 ? std::nullopt : withZone(id.mid(at + 1));
    if (!last)
        return {id, {}, {}};
    const ID rest = splitID(id.left(at));
    return rest.start ? ID{rest.event, rest.start, last} : ID{rest.event, last, last};
}

QString CalendarDates::day(const QDateTime &time)
{
    return Text::partsOfTime(time, "yMMMEEEd");
}

QString CalendarDates::hour(const QDateTime &time)
{
    return Text::partsOfTime(time, "jmm");
}

QString CalendarDates::words(const CalendarSpan &span)
{
    const bool isOneDay = span.start.date() == span.end.date();
    if (span.isAllDay)
        return day(span.start) + (isOneDay ? "" : " – " + day(span.end)) + " (all day)";
    return day(span.start) + ", " + hour(span.start) + " – " + (isOneDay ? "" : day(span.end) + ", ") + hour(span.end);
}

QString CalendarDates::shortNotes(const QString &notes)
{
    return Text::shortened(notes.trimmed(), 500).replace('\n', ' ');
}
