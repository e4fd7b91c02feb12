#include "Failing.h"
#include "Records/Schedule.h"

#include <gtest/gtest.h>

static Schedule scheduleFor(const QString &cron, const char *zone = "Europe/Paris")
{
    return Schedule::read(cron, QTimeZone(zone));
}

static QDateTime moment(const QString &text)
{
    return QDateTime::fromString(text, Qt::ISODate);
}

TEST(Schedule, FindsTheNextRunInItsZone)
{
    struct Case {
        QString cron;
        QString after;
        QString run; // empty for none
    };
    const QList<Case> cases{
        {"* * * * *", "2026-01-01T10:00:30Z", "2026-01-01T10:01:00Z"},
        {"* * * * *", "2026-01-01T10:01:00Z", "2026-01-01T10:02:00Z"},
        {" @DAILY ", "2026-07-01T10:00:00Z", "2026-07-01T22:00:00Z"},
        {"5/20 9 * * *", "2026-01-01T08:06:00Z", "2026-01-01T08:25:00Z"},
        {"0 8 1 * 1", "2026-01-01T10:00:00Z", "2026-01-05T07:00:00Z"}, // the 1st or a Monday
        {"0 8 */2 * *", "2026-01-01T10:00:00Z", "2026-01-03T07:00:00Z"}, // every other day, not every day
        {"0 8 * JAN,jul 7", "2026-01-26T10:00:00Z", "2026-07-05T06:00:00Z"},
        {"0 0 29 2 *", "2025-03-01T00:00:00Z", "2028-02-28T23:00:00Z"},
        {"0 0 30 2 *", "2025-03-01T00:00:00Z", ""},
        {"30 2 * * *", "2026-03-29T00:00:00Z", "2026-03-29T01:30:00Z"}, // the clocks go from 2:00 to 3:00
        {"30,59 2,3 * * *", "2026-03-29T00:59:00Z", "2026-03-29T01:30:00Z"},
    };
    for (const auto &[cron, after, run] : cases) {
        const std::optional<QDateTime> next = scheduleFor(cron).next(moment(after));
        EXPECT_EQ(next ? next->toUTC().toString(Qt::ISODate) : "", run) << qPrintable(cron);
    }
    const Schedule once = Schedule::single(moment("2026-12-01T08:00:00Z"), QTimeZone("Europe/Paris"));
    EXPECT_EQ(once.upcoming(3, moment("2026-01-01T00:00:00Z")).size(), 1);
    EXPECT_EQ(once.next(moment("2026-12-01T08:00:00Z")), std::nullopt);
    EXPECT_EQ(once.smallestGap(60, moment("2026-01-01T00:00:00Z")), std::nullopt);
    // In that night 2:30 comes twice.
    EXPECT_EQ(scheduleFor("30 2 * * *").smallestGap(4, moment("2026-10-23T12:00:00Z")), std::chrono::hours(24));
    EXPECT_EQ(scheduleFor("0,20 9,10 * * *").smallestGap(60, moment("2026-01-01T00:00:00Z")), std::chrono::minutes(20));
}

TEST(Schedule, KnowsTimeZonesByAllTheirNames)
{
    for (const char *name : {"Europe/Kyiv", "Europe/Kiev", "US/Pacific", "Etc/UTC", "UTC"})
        EXPECT_EQ(failure([&] { Schedule::zone(name); }), "") << name;
    for (const char *name : {"Mars", "GMT+3", "../UTC", "PST"})
        EXPECT_NE(failure([&] { Schedule::zone(name); }), "") << name;
}

TEST(Schedule, SaysWhatIsWrongWithAText)
{
    const QList<std::pair<QString, QString>> cases{
        {"@reboot",
            R"(A schedule has five parts: minute, hour, day of the month, month and day of the week ("0 8 * * 1-5" is 8:00 on weekdays). "@reboot" has 1.)"},
        {"60 * * * *", R"("60" isn't a minute: it's 0 to 59.)"},
        {"*/0 * * * *", R"("*/0": what follows the / is how many to step by, 1 or more.)"},
        {"0 17-9 * * *", R"("17-9": a range goes from the lower to the higher.)"},
        {"0 8 * * 1/2/3", R"("1/2/3" can't be read as a day of the week.)"},
        {"1,,2 * * * *", R"("1,,2" can't be read as a minute.)"},
        {"0 8 * * mo", R"("mo" isn't a day of the week: it's 0 to 7.)"},
        {"0 8 * * mon-sun", R"("mon-sun": a range goes from the lower to the higher.)"},
    };
    for (const auto &[cron, message] : cases)
        EXPECT_EQ(failure([cron = cron] { scheduleFor(cron); }), message);
    EXPECT_THROW(scheduleFor("0 8 * * mon\nby: you"), Failure); // it would be a setting of its own in the routine's file
}

TEST(Schedule, IsReadOutAsASentence)
{
    const QList<std::pair<QString, QString>> cases{
        {"@daily", "Every day at 12:00 AM"},
        {"0  8 * *  1-5", "Every weekday at 8:00 AM"},
        {"0 * * * *", "Every hour, on the hour"},
        {"15 * * * *", "Every hour, at 15 past"},
        {"*/10 * * * *", "Every 10 minutes"},
        {"0 */2 * * *", "Every 2 hours"},
        {"30 */6 * * *", "Every 6 hours, at 30 past"},
        {"*/45 * * * *", "On the schedule */45 * * * *"}, // a quarter of an hour follows
        {"0 9 * * 0,6", "Every Saturday and Sunday at 9:00 AM"},
        {"0 9 * * 0,1,3", "Every Monday, Wednesday, and Sunday at 9:00 AM"},
        {"5 12 11 * *", "On the 11th of every month at 12:05 PM"},
        {"0 13 22 * *", "On the 22nd of every month at 1:00 PM"},
        {"*/15 9-17 * * 1-5", "On the schedule */15 9-17 * * 1-5"},
    };
    for (const auto &[cron, sentence] : cases)
        EXPECT_EQ(Schedule::read(cron, QTimeZone::systemTimeZone()).inWords(), sentence);
    EXPECT_EQ(Schedule::single(moment("2026-12-01T00:00:00Z"), QTimeZone("Asia/Dili")).inWords(),
        "Once, on December 1, 2026 at 9:00 AM (Asia/Dili)");
    EXPECT_EQ(Schedule().inWords(), "Never");
}
