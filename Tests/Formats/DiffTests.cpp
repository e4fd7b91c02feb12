#include "Formats/Diff.h"

#include <QStringList>
#include <gtest/gtest.h>

static QString numbered(int from, int to)
{
    QString lines;
    for (int line = from; line <= to; ++line)
        lines += QString::number(line) + '\n';
    return lines;
}

TEST(Diff, ShowsChangedLinesWithThoseAroundThem)
{
    EXPECT_EQ(Diff::text("a\nb\nc", "a\nx\nc\n", 2, 80), "     1 a\n+    2 x\n-    2 b\n     3 c");
    EXPECT_EQ(Diff::text("a\n", "a", 2, 80), "");
    EXPECT_EQ(Diff::text("a\r\nb\r\n", "a\r\nc\r\n", 2, 80), "     1 a\n+    2 c\n-    2 b");
    const QString ten = numbered(1, 10);
    EXPECT_EQ(Diff::text(ten, "x\n" + numbered(1, 5) + "y\n" + numbered(6, 10), 2, 80),
        "+    1 x\n     2 1\n     3 2\n…\n     5 4\n     6 5\n+    7 y\n     8 6\n     9 7");
    EXPECT_FALSE(Diff::text(ten, "x\n" + numbered(1, 4) + "y\n" + numbered(5, 10), 2, 80).contains("…"));
    EXPECT_TRUE(Diff::text("", numbered(1, 81), 2, 80).endsWith("+   80 80\n… 1 more line"));
    EXPECT_TRUE(Diff::text("", numbered(1, 82), 2, 80).endsWith("+   80 80\n… 2 more lines"));
}

TEST(Diff, CountsChangedLines)
{
    EXPECT_EQ(Diff::counts("a\nb\nc\nd", "b\nc\nx\nd\ne"), (Diff::Counts{.added = 2, .removed = 1}));
    EXPECT_EQ(Diff::counts(numbered(1, 2001), "x\n" + numbered(2, 2000) + "y\n"), (Diff::Counts{.added = 2001, .removed = 2001}));
}
