#include "Tools/BrowserHost.h"

#include <gtest/gtest.h>

TEST(BrowserAnswer, ReadsAsOneText)
{
    BrowserAnswer answer{.note = "Done.",
        .tabs = {{"t1", "A\n\nb", "http://a", true}},
        .page = {},
        .picture = {},
        .bookmarks = QList<BrowserBookmark>{{"News", "", QList<BrowserBookmark>{{"A", "http://a", {}}}}}};
    EXPECT_EQ(answer.text(0), "Done.\n\nTabs:\n- t1 (shown): “A b” http://a\n\nBookmarks:\n- Folder “News” (1):\n  - “A” http://a");
    answer = {.note = "",
        .tabs = {},
        .page = BrowserPage{"t1", "T", "http://a", " \n", {{3, "link", "Next", "http://b"}, {4, "button", QString(91, 'x'), "on"}}, true},
        .picture = {},
        .bookmarks = {}};
    EXPECT_EQ(answer.text(5),
        "The page in tab t1: “T” at http://a (still loading: read it again for the rest)\n\n(The page has no words.)\n\n"
        "What can be used on it (give the number as \"element\"):\n[3] link “Next” → http://b\n[4] button “" +
            QString(89, 'x') + "…” = on");
}

TEST(BrowserAnswer, GivesALongPageInPieces)
{
    BrowserAnswer answer;
    answer.page = BrowserPage{.tab = "t", .title = "", .url = "", .text = QString(12001, 'a'), .elements = {}};
    answer.page->elements.resize(221);
    const QString text = answer.text(0);
    EXPECT_TRUE(text.contains("(1 more characters: read again with \"start\": 12000 for what follows.)"));
    EXPECT_TRUE(text.endsWith("(1 more aren't listed: scroll, and read again.)"));
    EXPECT_TRUE(answer.text(12000).contains("” at  (from character 12000)\n\na\n\nWhat"));
}
