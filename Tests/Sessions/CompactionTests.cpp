#include "Sessions/Saved/Compaction.h"

#include <gtest/gtest.h>

using Compaction::Mark;

TEST(Compaction, FoldsAtTheOldestMarkThatLeavesFewEnoughTokens)
{
    const QList<Mark> marks{{0, 0, 0}, {4, 3, 10'000}, {10, 8, 60'000}, {16, 12, 120'000}};
    EXPECT_EQ(Compaction::foldPoint(marks, 160'000, 50'000), marks[3]);
    EXPECT_EQ(Compaction::foldPoint(marks, 110'000, 50'000), marks[2]);
    EXPECT_EQ(Compaction::foldPoint(marks, 160'000, 30'000), marks[3]); // too much even behind the latest
    EXPECT_EQ(Compaction::foldPoint({marks[0]}, 160'000, 50'000), std::nullopt); // nothing lies before it
}

TEST(Compaction, CountsTheMarksThatStayFromTheSummary)
{
    const QList<Mark> marks{{4, 3, 20'000}, {10, 8, 70'000}, {16, 12, 110'000}}, kept{{2, 2, 3'000}, {8, 6, 43'000}};
    EXPECT_EQ(Compaction::marks(marks, marks[1], 3'000), kept);
}
