#include "DesktopBrowser.h"
#include "Markdown/Reply.h"
#include "Screen.h"

// "size above indent: text" for each block that is drawn.
static QStringList blocks(const QString &text)
{
    Reply reply;
    reply.set_theme(Theme::fallback());
    reply.set_text(text);
    QStringList all;
    for (const ReplyBlock &block : reply.blocks()->rows())
        all.append(QString("%1 %2 %3: %4").arg(block.size).arg(block.above).arg(block.indent).arg(block.text.text));
    return all;
}

TEST(Reply, SetsItsBlocksApart)
{
    EXPECT_EQ(blocks("**It is done now.** More ([example.com](https://example.com)).\n\nThen\n\n---\n\n### a\n\n#### b\n\n##### c\n\nd\n\n"
                     "**e**\n\nf\n\n- g\n- h\n\n  ```\n  i\n  ```"),
        (QStringList{"15 0 0: It is done now.\nMore \u202fexample.com\u202f.", "15 18 0: Then", "23 36 0: a", "19 12 0: b", "17 12 0: c",
            "15 10 0: d", "17 24 0: e", "15 6 0: f", "15 12 0: g", "15 9 0: h", "15 12 34: i"}));
}

// For each hit in a text, whether it is marked as the one that the search has come to.
static QList<bool> hits(const DrawnText &text)
{
    QList<bool> hits;
    for (const QTextLayout::FormatRange &range : text.formats)
        if (range.format.background().color().red() == 255)
            hits.append(range.format.hasProperty(QTextFormat::ForegroundBrush));
    return hits;
}

TEST(Reply, NumbersHitsThroughAllBlocks)
{
    Reply reply;
    reply.set_theme(Theme::fallback());
    reply.set_text("a\n\n| a | b |\n|---|---|\n| c | aa |\n\n`a`");
    reply.set_finding("A");
    for (int active = -1; active < 5; ++active) {
        reply.set_active(active);
        const auto &rows = reply.blocks()->rows();
        const auto &cells = rows[1].table.rows;
        QList<bool> expected(5);
        if (active >= 0)
            expected[active] = true;
        EXPECT_EQ(hits(rows[0].text) + hits(cells[0][0]) + hits(cells[1][1]) + hits(rows[2].text), expected) << active;
    }
}

TEST(Reply, ShowsATableThatIsThereFromTheStart)
{
    const Screen screen("Markdown/ReplyText", {{"text", "| a |\n|---|\n| b |\n| c |"}, {"width", 480}});
    EXPECT_GT(screen.window.rootObject()->implicitHeight(), 90);
}

TEST(ReplyText, IsReadOutAsItIsWritten)
{
    Screen screen("Markdown/ReplyText", {{"text", "Some **bold** words\n\n| a | b |\n|---|---|\n| c | d < e |"}, {"width", 480}});
    for (const char *words : {"Some bold words", "a, b\nc, d < e"}) {
        QQuickItem *item = screen.named(words);
        EXPECT_TRUE(item && QAccessible::queryAccessibleInterface(item)->text(QAccessible::Name) == words) << words;
    }
}

TEST(ReplyText, KeepsTheLinesOfALetter)
{
    Screen screen("Markdown/ReplyText", {{"text", "Max Muster\nHauptstr. 1\n10115 Berlin\n\n- a\n  b"}, {"width", 480}});
    EXPECT_TRUE(screen.named("Max Muster\nHauptstr. 1\n10115 Berlin"));
    EXPECT_TRUE(screen.named("a\nb"));
    EXPECT_EQ(blocks("Max Muster\nHauptstr. 1"), QStringList{"15 0 0: Max Muster Hauptstr. 1"}); // a document may be wrapped by hand
}

TEST(DrawnText, DrawsEmojiOfSeveralCharactersAsOne)
{
    const auto drawnAsOne = [](const QString &text) {
        QStringList found;
        DrawnText drawn;
        drawn.append(text, {});
        for (const QTextLayout::FormatRange &range : drawn.formats)
            found.append(text.mid(range.start, range.length));
        return found;
    };
    for (const char *emoji :
        {"1️⃣", "#⃣", "⚠️", "❤️", "☑️", "🤷🏻‍♀️", "🏳️‍🌈", "👨‍👩‍👧", "👍🏽"})
        EXPECT_EQ(drawnAsOne("12 " + QString(emoji) + "3 a"), QStringList{emoji}) << emoji;
    EXPECT_EQ(drawnAsOne("1 #2 * © ✅ 🎉 क्‍ष"), QStringList());
}

TEST(ReplyText, HasItsMarksWhereItsLinesBegin)
{
    Screen screen("Markdown/ReplyText", {{"text", "שלום\n\n1. אחת\n\n2. two"}});
    const auto edges = [&](const QString &words) {
        const QRectF area = screen.named(words)->mapRectToScene(screen.named(words)->boundingRect());
        return std::pair(area.left(), area.right());
    };
    EXPECT_GT(edges("1.").first, edges("אחת").second);
    EXPECT_LT(edges("1.").second, edges("שלום").second);
    EXPECT_LT(edges("2.").second, edges("two").first);
}

TEST(ReplyText, OpensLinksAndObeysNoHTML)
{
    const DesktopBrowser browser("https");
    Screen screen("Markdown/ReplyText", {{"text", "[Go there](https://example.com/a) <img src=\"file:///a.png\"><b>x</b>"}});
    QQuickItem *words = screen.named("Go there <img src=\"file:///a.png\"><b>x</b>");
    ASSERT_NE(words, nullptr);
    QTest::mouseClick(&screen.window, Qt::LeftButton, {}, words->mapToScene({20, 8}).toPoint());
    EXPECT_EQ(browser.opened, QStringList{"https://example.com/a"});

    Screen lead("Markdown/ReplyText", {{"text", "**[All of it](https://example.com/b) is done now.** More"}});
    words = lead.named("All of it is done now.\nMore");
    ASSERT_NE(words, nullptr);
    QTest::mouseClick(&lead.window, Qt::LeftButton, {}, words->mapToScene({20, 8}).toPoint());
    EXPECT_EQ(browser.opened.last(), "https://example.com/b");
}

TEST(ReplyText, KeepsWhatIsSelectedWhileItGrows)
{
    Screen screen("Markdown/ReplyText", {{"text", "Some **bold** wor"}});
    QQuickItem *words = screen.named("Some bold wor");
    ASSERT_NE(words, nullptr);
    QMetaObject::invokeMethod(words, "select", Q_ARG(int, 0), Q_ARG(int, 9));
    screen.window.rootObject()->setProperty("text", "Some **bold** words and *more*\n\nA second paragraph");
    EXPECT_EQ(words->property("text"), "Some bold words and more");
    EXPECT_EQ(words->property("selectedText"), "Some bold");
    EXPECT_NE(screen.named("A second paragraph"), nullptr);
}

TEST(ReplyText, WrapsATableThatIsWiderThanTheRoom)
{
    Screen screen("Markdown/ReplyText",
        {{"text", "| " + QString("a few words ").repeated(8) + "| " + QString("more words ").repeated(8) + "|\n|-|-|\n| 1 | 2 |"}});
    EXPECT_TRUE(eventually([&] { return screen.window.rootObject()->implicitHeight() > 90; })); // two lines of a row take less
}
