#include "WorkTools/ThreadLink.h"

#include <gtest/gtest.h>

TEST(ThreadLink, IsReadFromTheEndOfASummary)
{
    for (const QString &words : QStringList{"session/ab12", "project/cafe-site/3f2a/b", "team/design/3f2a"}) {
        const auto [said, link] = ThreadLink::parse("Done [thread:x] · y [thread:" + words + "]");
        EXPECT_EQ(said, "Done [thread:x] · y");
        ASSERT_TRUE(link);
        EXPECT_EQ(link->words(), words);
        EXPECT_EQ(ThreadLink::parse("a" + link->mark()), std::pair(QString("a"), link));
    }
    for (const QString &text : QStringList{"", "a [thread:session/ab/cd]", "a [thread:project/x]", "a [thread:Session/ab]",
             "a [thread:session/ab] ", "a[thread:session/ab]"})
        EXPECT_EQ(ThreadLink::parse(text), std::pair(text, std::optional<ThreadLink>()));
}
