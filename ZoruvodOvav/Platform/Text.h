#pragma once

#include <QString>
#include <QStringList>
#include <chrono>
#include <optional>

class QDateTime;

// Text as people read it. A character is what a person counts as one: a letter with its accents, a flag, a line break.
namespace Text {

qsizetype count(const QString &text);
bool isLongerThan(const QString &text, qsizetype most);

// The first or last characters of a text, at most `most` of them.
QString first(const QString &text, qsizetype most);
QString last(const QString &text, qsizetype most);
QString withoutFirst(const QString &text, qsizetype count);

// What stands between white space.
QStringList words(const QString &text);

// The text when it is short enough, else its first `most` characters and the ellipsis.
QString shortened(const QString &text, qsizetype most, const QString &ellipsis = "…");

// The text behind a sign such as ": ", or nothing when there is no text.
inline QString following(const QString &sign, const QString &text)
{
    return text.isEmpty() ? text : sign + text;
}

// Spaces and tabs gone from both ends; line ends stay. QString::trimmed takes both.
QString trimmedOfSpaces(const QString &text);

// The first letter as a capital, the rest as it is.
inline QString capitalised(const QString &text)
{
    return text.left(1).toUpper() + text.mid(1);
}

// For comparing without accents and letter case.
QString folded(const QString &text);
QString withoutAccents(const QString &text);

// "a, b, and c" and "a, b, or c".
QString andList(const QStringList &items);
QString orList(const QStringList &items);

// Names in the order of a file browser: numbers by their value, case ignored.
bool isBefore(const QString &left, const QString &right);

// "1,234"
QString number(qint64 value);

// "1 line", "3 lines"; when there are others beyond a limit, "100+ lines".
QString counted(qint64 count, const QString &thing, bool hasMore = false);

// "250K", "1.2M", with at most so many decimals. Without a limit a number below ten has one: "1.2M", but "12K".
QString shortNumber(qint64 value, std::optional<int> decimals = {});

// "2 minutes, 5 seconds"; the shorter form is "2 min, 5 sec". At most `units` units, the largest first, and none above `largest`.
enum class Width { Wide, Short, Narrow };
QString duration(
    std::chrono::seconds length, int units = 2, Width width = Width::Wide, std::chrono::seconds largest = std::chrono::days(1));

// "5 minutes ago", "yesterday"; `length` is negative for the past.
QString relativeTime(std::chrono::seconds length, Width width = Width::Wide);

// In the user's own language, "Dec 31, 2026, 2:30 PM"; the wide form has all of it, from the weekday to the name of the time zone.
QString dateAndTime(const QDateTime &time, Width width = Width::Short);

// The named parts of a time, in the order and with the signs of the user's own language: "EEEMMMd" gives "Fri, Dec 25", "jmm" gives
// "2:05 PM" or "14:05".
QString partsOfTime(const QDateTime &time, const char *parts);

}
