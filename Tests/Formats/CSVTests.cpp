#include "Formats/CSV.h"

#include <gtest/gtest.h>

TEST(CSV, ReadsRows)
{
    const std::pair<QString, QList<QStringList>> cases[] = {
        {"", {}},
        {"\n\r\n\r", {}},
        {"a,b\r\nc,d\r\n", {{"a", "b"}, {"c", "d"}}},
        {"a\r, b ,\n,", {{"a"}, {"", " b ", ""}, {"", ""}}},
        {"\"\"\n", {{""}}},
        {"\"a,\r\n\"\"b\"\"\"c,d\"e\"", {{"a,\n\"b\"c", "d\"e\""}}},
        {"a,\"b\nc", {{"a", "b\nc"}}},
    };
    for (const auto &[text, rows] : cases)
        EXPECT_EQ(CSV::rows(text), rows) << qPrintable(text);
}
