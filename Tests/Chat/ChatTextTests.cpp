#include "Chat/Transcript/ChatText.h"

#include <gtest/gtest.h>

TEST(ChatText, SaysHowOldSomethingIs)
{
    const QDateTime at(QDate(2026, 3, 4), QTime(12, 0));
    const std::pair<int, const char *> ages[] = {{-90, "now"}, {59, "now"}, {60, "1m"}, {3599, "59m"}, {3600, "1h"}, {86399, "23h"},
        {86400, "1d"}, {604799, "6d"}, {604800, "Mar 4"}};
    for (const auto &[seconds, age] : ages)
        EXPECT_EQ(ChatText::age(at, at.addSecs(seconds)), age) << seconds;
}
