#pragma once

#include <QDateTime>
#include <QSet>
#include <QTimeZone>
#include <chrono>
#include <optional>

// When a routine runs: again and again, as five cron parts say it, or once.
struct Schedule {
    static constexpr std::chrono::minutes leastGap{15}; // between two runs

    QString expression{}; // the five parts, or empty
    std::optional<QDateTime> once{};
    QTimeZone timeZone{};
    QList<int> minutes{}; // ascending, as the hours are
    QList<int> hours{};
    QSet<int> days{}; // of the month
    QSet<int> months{};
    QSet<int> weekdays{}; // from 0, Sunday
    bool anyDay = true;
    bool anyWeekday = true;

    // The time zone of that name, today's or an older one; without a name, this computer's. Fails for anything else: QTimeZone itself takes
    // any word for a zone, and lists today's names only.
    static QTimeZone zone(const QString &name);

    // "0 8 * * 1-5" or "@daily", in the days and hours of the zone. Fails with what is wrong with the text.
    static Schedule read(const QString &cron, const QTimeZone &timeZone);
    static Schedule single(const QDateTime &time, const QTimeZone &timeZone);

    // The first run later than this, or nothing.
    std::optional<QDateTime> next(const QDateTime &after) const;
    QList<QDateTime> upcoming(int count, const QDateTime &after) const;
    // Between two of the next runs. Stops looking at the first gap below the least one.
    std::optional<std::chrono::seconds> smallestGap(int among, const QDateTime &after) const;

    // "Every weekday at 8:00 AM"
    QString inWords() const;
    bool operator==(const Schedule &) const = default;

private:
    bool isOn(const QDate &day) const;
    QString sentence() const;
};
