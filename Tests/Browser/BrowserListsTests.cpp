#include "Browser/Lists/BookmarkShelf.h"
#include "Browser/Lists/BrowserHistory.h"
#include "FullDisk.h"
#include "Platform/Files.h"
#include "Wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

class BrowserLists : public testing::Test {
protected:
    // "News [Daily, Weekly], Shop"
    static QString listed(const QList<Bookmark> &marks)
    {
        QStringList texts;
        for (const Bookmark &mark : marks)
            texts += mark.title + (mark.children ? " [" + listed(*mark.children) + "]" : "");
        return texts.join(", ");
    }
    QString saved() const { return listed(BookmarkShelf(folder.path()).all()); }

    const QTemporaryDir folder;
    const QUrl a{"http://a.example/"}, b{"http://b.example/"};
};

TEST_F(BrowserLists, BookmarksAreMovedAndKept)
{
    BookmarkShelf shelf(folder.path());
    const Bookmark first = shelf.add(" A ", a), news = shelf.addFolder(" News ");
    EXPECT_EQ(shelf.addFolder("news"), news);
    shelf.add("", b, news.id);
    EXPECT_EQ(saved(), "A, News [b.example]");

    EXPECT_EQ(shelf.add("Other", a, news.id), first); // it is kept already, and moves
    EXPECT_EQ(saved(), "News [b.example, A]");
    shelf.move(first.id, news.id, shelf.bookmark(b)->id);
    EXPECT_EQ(saved(), "News [A, b.example]");
    shelf.move(first.id, "", news.id);
    EXPECT_EQ(saved(), "A, News [b.example]");

    const Bookmark more = shelf.makeFolder();
    EXPECT_EQ(shelf.makeFolder().title, "New Folder 2");
    shelf.move(more.id, news.id, ""); // a folder stays on the bar
    EXPECT_EQ(saved(), "A, News [b.example], New Folder 2 [], New Folder []");
    EXPECT_TRUE(shelf.drop(shelf.dragged(first.id), "", ""));
    EXPECT_FALSE(shelf.drop("http://a.example", "", ""));
    shelf.rename(first.id, " ");
    shelf.rename(first.id, "First");
    shelf.rename(shelf.bookmark(b)->id, "Second");
    EXPECT_EQ(saved(), "News [Second], New Folder 2 [], New Folder [], First");
    shelf.remove(shelf.bookmark(b)->id);
    EXPECT_EQ(saved(), "News [], New Folder 2 [], New Folder [], First");
    shelf.remove(news.id);
    EXPECT_EQ(saved(), "New Folder 2 [], New Folder [], First");
}

TEST_F(BrowserLists, NothingIsLostOnAFullDisk)
{
    const QString file = folder.filePath("browser/bookmarks.json");
    Files::makeFolder(folder.filePath("browser"));
    Files::write(file, R"([{"id": "broken", "title": "Mine"}])");
    BookmarkShelf shelf(folder.path());
    BrowserHistory history(folder.path());
    shelf.add("A", a);
    EXPECT_TRUE(Files::read(file + ".unreadable")->contains("Mine"));
    {
        const FullDisk disk;
        shelf.add("B", b);
        history.note("B", b);
        history.finish();
    }
    EXPECT_EQ(saved(), "A");
    const auto isSaved = [&] { return saved() == "A, B" && !BrowserHistory(folder.path()).isEmpty(); };
    EXPECT_TRUE(eventually(isSaved));
}

TEST_F(BrowserLists, HistoryHasThePagesThatWereShown)
{
    const QDateTime now = QDateTime::fromSecsSinceEpoch(1'800'000'000, Qt::UTC);
    {
        BrowserHistory history(folder.path());
        history.note("A", a, now);
        history.note("", a, now.addSecs(5)); // loaded again
        history.note("B", b, now);
        history.note("Later", a, now.addSecs(9));
        history.note("File", QUrl("file:///a"), now);
        history.note("Endless", QUrl("http://a.example/?" + QString(20'000, 'x')), now);
        EXPECT_EQ(history.visits().size(), 3);
        EXPECT_EQ(history.visits()[2].at, now.addSecs(5));
        EXPECT_EQ(history.visits()[2].title, "A");
        EXPECT_EQ(history.found(" ", 60).size(), 2);
        EXPECT_EQ(Visit{.url = QUrl("http://аррӏе.com")}.address(), "http://xn--80ak6aa92e.com"); // it isn't the one it looks like
        EXPECT_EQ(history.found("B.EXAMPLE", 60).value(0).title, "B");
        for (int page = 0; page < 2100; ++page)
            history.note("", QUrl("http://c.example/" + QString::number(page)), now);
    }
    BrowserHistory history(folder.path());
    ASSERT_EQ(history.visits().size(), 2000);
    EXPECT_EQ(history.visits()[0].url, QUrl("http://c.example/2099"));
    history.clear();
    history.finish();
    EXPECT_TRUE(BrowserHistory(folder.path()).isEmpty());
}
