#include "Activity/RoutineDraft.h"
#include "Activity/RoutineListings.h"
#include "Failing.h"
#include "Platform/Text.h"

#include <gtest/gtest.h>

static const QTimeZone zone("Europe/Paris");
static const QDateTime now = QDateTime(QDate(2026, 3, 27), QTime(12, 0), zone); // two days later the clocks change

static Routine routineAt(const QString &cron)
{
    return {.name = "Tidy", .prompt = "x", .schedule = Schedule::read(cron, zone), .limit = 30};
}

TEST(RoutineDraft, ReadsASchedulesOfEverydayBackWhenItHasTheSameRuns)
{
    const QList<std::tuple<QString, RoutineDraft::Kind, QString>> cases{
        {"30 8 * * *", ScheduleKind::Daily, "30 8 * * *"},
        {"30 2 * * *", ScheduleKind::Daily, "30 2 * * *"}, // a time that the clocks pass over
        {"0 8 * * MON-FRI", ScheduleKind::Weekdays, "0 8 * * 1-5"},
        {"0 8 * * tue", ScheduleKind::Weekly, "0 8 * * 2"},
        {"0 8 * * 7", ScheduleKind::Weekly, "0 8 * * 0"},
        {"0 8 28 * *", ScheduleKind::Monthly, "0 8 28 * *"},
        {"15 * * * *", ScheduleKind::Hourly, "15 * * * *"},
        {"0 */3 * * *", ScheduleKind::Hourly, "0 */3 * * *"},
        {"0 8 29 * *", ScheduleKind::Custom, "0 8 29 * *"},
        {"0 */5 * * *", ScheduleKind::Custom, "0 */5 * * *"},
        {"0 8 * 6 *", ScheduleKind::Custom, "0 8 * 6 *"},
        {"0 8 1 * 1", ScheduleKind::Custom, "0 8 1 * 1"},
        {"0 8 * * 1,3", ScheduleKind::Custom, "0 8 * * 1,3"},
        {"0 8,9 * * *", ScheduleKind::Custom, "0 8,9 * * *"},
    };
    for (const auto &[stored, kind, written] : cases) {
        const Routine routine = routineAt(stored);
        const RoutineDraft draft(routine, now);
        EXPECT_EQ(draft.kind, kind) << stored.toStdString();
        EXPECT_EQ(draft.schedule().expression, written);
        EXPECT_EQ(draft.schedule().upcoming(50, now), routine.schedule.upcoming(50, now));
        EXPECT_FALSE(draft.changesSchedule(routine, now));
    }
}

TEST(RoutineDraft, SaysWhyItCantBeKept)
{
    RoutineDraft draft;
    EXPECT_FALSE(draft.canAdd(now));
    draft.name = "Tidy";
    draft.prompt = "x";
    EXPECT_TRUE(draft.canAdd(now));
    EXPECT_EQ(draft.preview(now)->next.size(), 3);
    draft.kind = ScheduleKind::Custom;
    const QList<std::pair<QString, QString>> cases{
        {"*/10 * * * *", "Runs would be 10 minutes apart. The least is 15."},
        {"0 8 30 2 *", "That time has passed."},
        {"99 * * * *", "\"99\" isn't a minute: it's 0 to 59."},
    };
    for (const auto &[cron, problem] : cases) {
        draft.custom = cron;
        EXPECT_EQ(draft.problem(now), problem);
        EXPECT_FALSE(draft.canAdd(now));
        EXPECT_FALSE(draft.preview(now));
    }
    const Routine past{.name = "Once", .prompt = "x", .schedule = Schedule::single(now.addDays(-1), zone), .limit = 30};
    RoutineDraft old(past, now);
    EXPECT_TRUE(old.canSave(past, now)); // its schedule stays as it is
    old.date = now.addSecs(-5);
    EXPECT_FALSE(old.canSave(past, now));
}

TEST(RoutineDraft, ChangesOnlyWhatTheUserChanged)
{
    const Routine opened = routineAt("0 8 * * mon-fri");
    RoutineDraft draft(opened, now);
    draft.name = " Tidy up ";
    draft.limit = 0;
    Routine current = opened; // which others have changed meanwhile
    current.prompt = "y";
    current.isPaused = true;
    current.schedule = Schedule::read("0 9 * * *", zone);
    Routine expected = current;
    expected.name = "Tidy up";
    expected.limit = 1;
    draft.apply(current, opened, now);
    EXPECT_EQ(current, expected);
    draft.hour = 10;
    draft.apply(current, opened, now);
    EXPECT_EQ(current.schedule.expression, "0 10 * * 1-5");
}

TEST(RoutineDraft, PutsTimeLimitsInWords)
{
    const QList<std::pair<int, QString>> cases{
        {1, "1 minute"}, {45, "45 minutes"}, {60, "1 hour"}, {90, "1½ hours"}, {100, "100 minutes"}, {120, "2 hours"}};
    for (const auto &[limit, words] : cases)
        EXPECT_EQ(RoutineDraft::words(limit), words);
}

TEST(RoutineListings, PutWhatComesNextFirst)
{
    Routine late = routineAt("0 20 * * *"), early = routineAt("0 18 * * *"), paused = routineAt("0 13 * * *"), same = early;
    late.name = "a";
    early.name = "c";
    same.name = "b";
    paused.name = "Z";
    paused.isPaused = true;
    Routine over = paused;
    over.name = "y";
    const QList<ListedRoutine> listed = RoutineListings::ordered({over, late, early, paused, same}, now);
    QStringList names;
    for (const ListedRoutine &each : listed)
        names.append(each.routine.name);
    EXPECT_EQ(names, (QStringList{"b", "c", "a", "Z", "y"}));
    EXPECT_EQ(RoutineListings::coming(listed, 9).size(), 3);
    EXPECT_EQ(RoutineListings::coming(listed, 2).size(), 2);

    Routine once = early;
    once.schedule = Schedule::single(now.addSecs(-60), QTimeZone::utc());
    EXPECT_EQ(RoutineListings::ordered({once}, now)[0].next, std::nullopt);
    EXPECT_EQ(RoutineListings::ordered({once}, now, {{once.handle, now.addSecs(-90)}})[0].next, once.schedule.once); // it waits for a place
}

TEST(RoutineListings, SayWhenARunIs)
{
    const QDateTime evening(QDate(2026, 1, 5), QTime(23, 30)), night(QDate(2026, 1, 6), QTime(0, 15));
    const QString time = Text::partsOfTime(night, "jmm");
    EXPECT_EQ(RoutineListings::when(night, evening), "Tomorrow, " + time);
    EXPECT_EQ(RoutineListings::when(night, night), "Today, " + time);
    EXPECT_EQ(RoutineListings::when(night.addDays(1).toUTC(), evening), "Wed, Jan 7, " + time);
    EXPECT_EQ(RoutineListings::when(night.addYears(1), evening), "Wed, Jan 6, 2027, " + time);
}
