#include "Chat/Transcript/ChatSearch.h"
#include "Markdown/Finding.h"

#include <gtest/gtest.h>

void PrintTo(const ChatSearch::Hit &hit, std::ostream *out)
{
    *out << hit.entry << '/' << hit.index << '/' << hit.block.value_or(-1);
}

TEST(ChatSearch, NumbersTheHitsWithinEachEntry)
{
    QList<LiveItem> entries{
        {.id = 1, .kind = LiveItem::Prompt, .text = "A **Café**? cafe!"},
        {.id = 2, .kind = LiveItem::Tool, .text = "cafe"},
        {.id = 3, .kind = LiveItem::Reply, .text = "No.\n\n| cafe | b |\n|---|---|\n| ca | fe CAFE |\n\nca**fe**"},
    };
    ChatSearch search;
    const QList<ChatSearch::Hit> expected{{1, 0, {}}, {1, 1, {}}, {3, 0, 1}, {3, 1, 1}, {3, 2, 2}};
    EXPECT_EQ(search.hits("cafe", entries), expected);
    EXPECT_EQ(search.hits("", entries), QList<ChatSearch::Hit>());
    EXPECT_EQ(Markdown::blocks(entries[2].text)[1].count("cafe"), 2);

    entries[2].text = "cafe";
    EXPECT_EQ(search.hits("cafe", entries).last(), (ChatSearch::Hit{3, 0, 0}));
}

TEST(Finding, MarksEachHitAndTheCurrentOne)
{
    const DrawnText marked = Finding{"re", 4}.marked(DrawnText("Résumé are"), 3);
    ASSERT_EQ(marked.formats.size(), 2);
    EXPECT_EQ(marked.formats[0].start, 0);
    EXPECT_FALSE(marked.formats[0].format.hasProperty(QTextFormat::ForegroundBrush));
    EXPECT_EQ(marked.formats[1].start, 8);
    EXPECT_EQ(marked.formats[1].format.foreground().color(), QColor(Qt::black));
    EXPECT_EQ(Finding{}.marked(DrawnText("Résumé")), DrawnText("Résumé"));
}
