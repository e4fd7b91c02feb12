#include "Platform/Text.h"

#include <gtest/gtest.h>
#include <thread>

TEST(Text, CutsBetweenCharactersAsPeopleCountThem)
{
    const QString family = "👩‍👩‍👧", accented = "e\u0301", text = "a" + accented + family + "\r\nb";
    EXPECT_EQ(Text::count(text), 5);
    EXPECT_EQ(Text::first(text, 2), "a" + accented);
    EXPECT_EQ(Text::first(text, 3), "a" + accented + family);
    EXPECT_EQ(Text::last(text, 2), "\r\nb");
    EXPECT_EQ(Text::last(text, 0), "");
    EXPECT_EQ(Text::withoutFirst(text, 3), "\r\nb");
    EXPECT_EQ(Text::first("ae\u0301", 2), "ae\u0301"); // the accent stands just behind the cut
    EXPECT_FALSE(Text::isLongerThan(text, 5));
    EXPECT_EQ(Text::shortened("abcd", 3), "abc…");
}

TEST(Text, SaysListsAndTimesInWords)
{
    EXPECT_EQ(Text::andList({"a", "b", "c"}), "a, b, and c");
    EXPECT_EQ(Text::orList({"a", "b"}), "a or b");
    EXPECT_EQ(Text::shortNumber(1'048'576), "1M");
    EXPECT_EQ(Text::shortNumber(12'345), "12K");
    EXPECT_EQ(Text::shortNumber(12'345, 1), "12.3K");
    EXPECT_EQ(Text::duration(std::chrono::seconds(125)), "2 minutes, 5 seconds");
    EXPECT_EQ(Text::duration(std::chrono::seconds(0)), "0 seconds");
    EXPECT_EQ(Text::duration(std::chrono::seconds(3725), 2, Text::Width::Wide, std::chrono::minutes(1)), "62 minutes, 5 seconds");
    EXPECT_EQ(Text::relativeTime(std::chrono::seconds(-301)), "5 minutes ago");
    EXPECT_EQ(Text::relativeTime(std::chrono::seconds(-100000)), "yesterday");
    EXPECT_EQ(Text::relativeTime(std::chrono::seconds(7200)), "in 2 hours");
    EXPECT_EQ(Text::folded("Émile"), "emile");
    EXPECT_EQ(Text::folded("İbrahim Işık"), Text::folded("ibrahim ışık"));
    EXPECT_TRUE(Text::isBefore("file 9", "File 10"));
}

TEST(Text, FollowsTheUsersFormatsAndOrder)
{
    const QByteArray usual = qgetenv("LC_ALL");
    qunsetenv("LC_ALL");
    qputenv("LC_NUMERIC", "en_US.UTF-8");
    qputenv("LC_TIME", "de_DE.UTF-8");
    qputenv("LC_COLLATE", "sv_SE.UTF-8");
    const QDateTime time({2026, 3, 4}, {14, 5});
    EXPECT_EQ(Text::partsOfTime(time, "jmm"), "14:05");
    EXPECT_EQ(Text::partsOfTime(time, "MMMd"), "4. März");
    std::thread([] { EXPECT_TRUE(Text::isBefore("Zoe", "Örjan")); }).join(); // each thread looks once
    qunsetenv("LC_NUMERIC");
    qunsetenv("LC_TIME");
    qunsetenv("LC_COLLATE");
    qputenv("LC_ALL", usual);
}
