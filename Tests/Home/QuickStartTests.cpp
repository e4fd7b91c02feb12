#include "FolderTest.h"
#include "Home/QuickStart.h"
#include "Screen.h"

#include <QSignalSpy>

static const Capability &capability(const QString &id)
{
    return *std::ranges::find(Capability::all(), id, &Capability::id);
}

TEST(QuickStart, PutsTheAnswersIntoWords)
{
    const Capability &site = capability("websites");
    EXPECT_FALSE(site.canStart({{"What it's for", " \n"}, {"Pages", "Home"}}));
    const QVariantMap answers{{"What it's for", " A café "}, {"Pages", "Let the AI decide"}, {"What you have", "A logo\nA menu"}};
    EXPECT_TRUE(site.canStart(answers));
    EXPECT_EQ(site.request(answers, {"attached/x/a.png"}),
        "Build a website for me, using the website blueprint.\n\nWhat it's for: A café\n\nWhat I have:\nA logo\nA menu\n\n"
        "Files to use (in this chat's folder):\n- attached/x/a.png\n\nWhere I haven't said, choose what suits and go ahead.");
}

using QuickStartFiles = FolderTest;

TEST_F(QuickStartFiles, AreCopiedToTheChatThatDoesTheWork)
{
    const QDateTime now(QDate(2026, 12, 31), QTime(9, 5, 7));
    write("one/Logo.png", "\x89PNG\r\n\x1a\n");
    write("two/logo.PNG", "\x89PNG\r\n\x1a\n");
    write("notes.txt", "x");
    const QStringList files{folder.filePath("one/Logo.png"), folder.filePath("two/logo.PNG"), folder.filePath("notes.txt")};
    const WorkRequest first = QuickStart::request(capability("websites"), {}, files, folder.filePath("chat"), now);
    EXPECT_EQ(first.files, (QStringList{folder.filePath("chat/attached/20261231-090507/Logo.png"), folder.filePath("chat/attached/20261231-090507/logo 2.PNG")}));
    EXPECT_TRUE(first.words.contains("\n- attached/20261231-090507/notes.txt"));
    EXPECT_TRUE(QuickStart::request(capability("websites"), {}, files, folder.filePath("chat"), now).files[0].contains("-090507-2/"));
    EXPECT_ANY_THROW(QuickStart::request(capability("websites"), {}, {folder.filePath("notes.txt"), folder.filePath("gone")}, folder.filePath("other"), now));
    EXPECT_EQ(QDir(folder.filePath("other/attached")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot), QStringList());
}

// The user may go to another workspace while files are copied: the work belongs to the one in which it was begun.
TEST_F(QuickStartFiles, GoWithTheAnswersFromTheGalleryToANewChat)
{
    Screen screen("Home/QuickStartView", {{"folder", folder.path()}, {"workspace", "shop"}}, {900, 700});
    const QSignalSpy started(screen.window.rootObject(), SIGNAL(started(QString, QVariant, QVariant)));
    const QString card = "Websites: " + capability("websites").summary;
    ASSERT_TRUE(QTest::qWaitFor([&] { return screen.named(card) && screen.named(card)->x() > 0; })); // in its place
    screen.press(card);
    ASSERT_TRUE(QTest::qWaitFor([&] { return screen.named("What it's for"); }));
    EXPECT_FALSE(screen.named("Start with Pellar")->isEnabled());
    screen.type("Tea");
    ASSERT_TRUE(screen.named("Start with Pellar")->isEnabled());
    screen.press("Start with Pellar");
    screen.window.rootObject()->setProperty("workspace", "studio");
    ASSERT_TRUE(QTest::qWaitFor([&] { return started.size() == 1; }));
    EXPECT_TRUE(started[0][0].toString().contains("What it's for: Tea"));
    EXPECT_EQ(started[0][2].value<QVariant>(), "shop");
    EXPECT_TRUE(QTest::qWaitFor([&] { return screen.named(card) && !screen.named("Start with Pellar"); }));
}
