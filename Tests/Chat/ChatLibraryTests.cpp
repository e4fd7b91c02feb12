#include "Chat/ChatLibrary.h"
#include "Platform/Files.h"
#include "Records/Agent.h"
#include "Records/Project.h"
#include "Sessions/Saved/SavedSession.h"
#include "Wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

static const QDateTime noon(QDate(2026, 3, 20), QTime(12, 0));

TEST(ChatLibrary, ShowsTheLatestChatsPageByPage)
{
    const QTemporaryDir folder;
    const SessionStore store(folder.filePath("sessions"));
    const auto save = [&](int first, int end) {
        for (int number = first; number < end; ++number)
            store.save(
                {.info = {.id = QString::number(number), .providerName = "local", .created = noon, .updated = noon.addSecs(number)}});
    };
    save(0, 50);
    ChatLibrary library(store);
    library.refresh();
    ASSERT_TRUE(eventually([&] { return library.isRead(); }));
    EXPECT_EQ(library.chats().size(), 40);
    EXPECT_TRUE(library.hasMore());
    save(50, 90); // they fill a whole page before those that are shown
    library.more();
    library.more(); // while the first still reads
    ASSERT_TRUE(eventually([&] { return !library.isReadingMore(); }));
    ASSERT_EQ(library.chats().size(), 50);
    EXPECT_EQ(library.chats().last().id, "0");
    EXPECT_FALSE(library.hasMore());
}

TEST(ChatLibrary, NamesAChatThatCannotBeRead)
{
    const QTemporaryDir folder;
    const SessionStore store(folder.path());
    store.save({.info = {.id = "good", .providerName = "local", .created = noon, .updated = noon}});
    Files::write(store.file("bad"), "{");
    ChatLibrary library(store);
    library.refresh();
    ASSERT_TRUE(eventually([&] { return library.isRead(); }));
    EXPECT_EQ(library.chats().size(), 1);
    ASSERT_EQ(library.problems().size(), 1);
    EXPECT_TRUE(library.problems()[0].startsWith("The chat in “bad.json” can't be read."));
}

TEST(ChatLibrary, FindsChatsWithAllTheWordsInTheirTitles)
{
    const QList<SessionInfo> chats{{.title = "Plan the café"}, {.title = "Plan the garden"}, {.title = "A café"}};
    EXPECT_EQ(ChatLibrary::found(chats, " CAFE plan "), QList{chats[0]});
    EXPECT_EQ(ChatLibrary::found(chats, " "), chats);
}

TEST(ChatLibrary, GroupsChatsByDayAndSaysWithWhomTheyWere)
{
    QList<SessionInfo> chats;
    for (const int days : {-1, 0, 1, 3, 7, 8})
        chats.append({.updated = noon.addDays(-days)});
    QStringList days;
    for (const ChatLibrary::Day &day : ChatLibrary::byDay(chats, noon))
        days.append(day.title + ' ' + QString::number(day.chats.size()));
    EXPECT_EQ(days, QStringList({"Today 2", "Yesterday 1", "Earlier this week 2", "March 2026 1"}));

    EXPECT_EQ(ChatLibrary::with({.agent = "ada", .project = "cafe"}, {{.handle = "ada", .name = "Ada"}}, {}), "::cafe · Ada");
    EXPECT_EQ(ChatLibrary::with({.agent = "rex"}, {}, {}), "@rex");
    EXPECT_EQ(ChatLibrary::with({.providerName = "gone", .model = "old-1"}, {}, {}), "old-1");
}
