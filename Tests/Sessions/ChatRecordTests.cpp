#include "Platform/Files.h"
#include "Sessions/Saved/ChatRecord.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using Entry = ChatRecord::Entry;
using Kind = Entry::Kind;

static const QDateTime start = QDateTime::fromString("2026-01-31T23:58:00Z", Qt::ISODate);

// One entry a minute.
static QList<Entry> entries(const QList<std::pair<Kind, QString>> &said)
{
    QList<Entry> entries;
    for (const auto &[kind, text] : said)
        entries.append({.kind = kind, .text = text, .at = start.addSecs(60 * entries.size())});
    return entries;
}

static QStringList texts(const QList<Entry> &entries)
{
    QStringList texts;
    for (const Entry &entry : entries)
        texts.append(entry.text);
    return texts;
}

TEST(ChatRecord, PagesFromItsEndAcrossTheMonths)
{
    const QTemporaryDir folder;
    const ChatRecord record{folder.filePath("chat/record")};
    QList<Entry> said = entries({{Kind::Prompt, "one"}, {Kind::Tool, "two"}, {Kind::Reply, "a/b \n “three”"}, {Kind::Note, "four"}});
    said[1].tool = "Read";
    said[1].input = "a.txt";
    said[1].succeeded = false;
    said[2].readOutsideContent = said[2].readPrivateContent = true;
    said[3].from = "ada";
    record.add(said);
    EXPECT_EQ(record.months(), (QStringList{"2026-01", "2026-02"}));
    EXPECT_EQ(record.latest(10, 0), said);
    EXPECT_EQ(texts(record.latest(2, 1)), (QStringList{"two", said[2].text}));

    Files::append(record.folder + "/2026-02.jsonl", R"({"kind":"reply","text":"no time"})");
    EXPECT_EQ(record.latest(10, 0), said);
    EXPECT_EQ(texts(record.latest(9, 0)), texts(said));
    const ChatRecord::Said heard = record.said(5, 2);
    EXPECT_EQ(texts(heard.entries), (QStringList{said[2].text, "four"}));
    EXPECT_EQ(heard.more, 1);

    // Lines longer than what is read at once.
    record.add({{.text = QString(200'000, 'x'), .at = start.addDays(40)}, {.text = "end", .at = start.addDays(40)}});
    EXPECT_EQ(texts(record.latest(3, 0)), (QStringList{"four", QString(200'000, 'x'), "end"}));
}

TEST(ChatRecord, KeepsTheOrderWhateverTheClockToldAndWhateverCopiesLieThere)
{
    const QTemporaryDir folder;
    const ChatRecord record{folder.path()};
    record.add({{.text = "ahead", .at = start.addYears(1)}});
    record.add({{.text = "set right", .at = start}});
    Files::write(folder.filePath("2027-01.sync-conflict-20270102.jsonl"), *Files::read(record.file("2027-01")));
    EXPECT_EQ(texts(record.latest(9, 0)), (QStringList{"ahead", "set right"}));
    EXPECT_EQ(texts(record.said(1, 9).entries), QStringList{"set right"});
}

TEST(ChatRecord, FindsExchangesByRareWordsFirst)
{
    const QTemporaryDir folder;
    const ChatRecord record{folder.path()};
    record.add(entries(
        {{Kind::Reply, "to nobody"}, {Kind::Prompt, "Plan the garden walls"}, {Kind::Prompt, "Paint the walls"}, {Kind::Note, "in between"},
            {Kind::Reply, "Blue walls it is"}, {Kind::Prompt, "Where do the roses go?"}, {Kind::Reply, "By the wall in the garden"}}));
    QStringList found;
    for (const ChatRecord::Exchange &exchange : record.search("garden wall", 2))
        found.append(exchange.prompt.text + " / " + (exchange.reply ? exchange.reply->text : "-"));
    EXPECT_EQ(found, (QStringList{"Where do the roses go? / By the wall in the garden", "Plan the garden walls / -"}));
    EXPECT_EQ(record.search("blue garden", 1).value(0).prompt.text, "Paint the walls"); // the others speak of the garden
    EXPECT_TRUE(record.search("the", 0).isEmpty());
}
