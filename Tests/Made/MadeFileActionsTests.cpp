#include "FolderTest.h"
#include "Made/Artifact.h"
#include "Made/MadeFileActions.h"
#include "Screen.h"
#include "Wait.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QUrl>

using MadeFileActionsTest = FolderTest;

TEST_F(MadeFileActionsTest, GiveAnEarlierVersionAwayAsACopyUnderItsOwnName)
{
    write("9f86d081.txt", "first");
    MadeFileActions hand;
    hand.setProperty("content", folder.filePath("9f86d081.txt"));
    hand.setProperty("name", "letter.txt");
    const auto copied = [&] {
        QGuiApplication::clipboard()->setText("x");
        hand.copy();
        const auto urls = [] { return QGuiApplication::clipboard()->mimeData()->urls(); };
        (void)eventually([&] { return !urls().isEmpty(); });
        return urls().value(0).toLocalFile();
    };
    const QString lent = copied();
    EXPECT_EQ(QFileInfo(lent).fileName(), "letter.txt");
    EXPECT_EQ(copied(), lent);
    Files::write(lent, "changed by another program");
    const QString again = copied();
    EXPECT_NE(again, lent);
    EXPECT_EQ(Files::read(again), "first");
    EXPECT_EQ(Files::read(folder.filePath("9f86d081.txt")), "first");
    EXPECT_EQ(Files::read(lent), "changed by another program");
}

TEST_F(MadeFileActionsTest, SayWhenTheFileIsGone)
{
    MadeFileActions hand;
    hand.setProperty("content", folder.filePath("gone.txt"));
    hand.copy();
    EXPECT_TRUE(eventually([&] { return !hand.trouble().isEmpty(); }));
    EXPECT_EQ(hand.trouble(), "“gone.txt” isn't there any more.");
    EXPECT_FALSE(hand.isCopied());
}

TEST_F(MadeFileActionsTest, SaveThoughTheViewIsGone)
{
    write("film.mp4", QByteArray(5'000'000, 'x'));
    auto hand = std::make_unique<MadeFileActions>();
    hand->setProperty("content", folder.filePath("film.mp4"));
    hand->save(folder.filePath("saved.mp4"));
    hand.reset();
    EXPECT_TRUE(eventually([&] { return QFileInfo(folder.filePath("saved.mp4")).size() == 5'000'000; }));
}

// The first page alone would come without its pictures and its colors.
TEST_F(MadeFileActionsTest, SaveAThingOfManyFilesAsAWhole)
{
    write("crumb/site/index.html", "<link href=style.css>");
    write("crumb/site/style.css", "body {}");
    write("mine/old.txt", "mine");
    const Artifact site{.id = folder.filePath("crumb"), .kind = ArtifactKind::Website, .file = folder.filePath("crumb/site/index.html")};
    const MadeFile page{.path = site.file, .kind = MadeFileKind::Document};
    Screen screen("Made/MadeActionsBar", {{"file", QVariant::fromValue(page)}, {"artifact", QVariant::fromValue(site)}});
    auto *hand = screen.window.rootObject()->findChild<MadeFileActions *>();
    EXPECT_FALSE(screen.named("Share…"));

    hand->save(folder.filePath("mine"));
    EXPECT_TRUE(eventually([&] { return !hand->trouble().isEmpty(); }));
    EXPECT_EQ(QDir(folder.filePath("mine")).entryList(QDir::Files), QStringList{"old.txt"});

    hand->save(folder.filePath("saved"));
    EXPECT_TRUE(eventually([&] { return Files::read(folder.filePath("saved/site/style.css")) == "body {}"; }));
}
