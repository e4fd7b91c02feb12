#include "FolderTest.h"
#include "Library/SampleBundle.h"
#include "Made/Artifacts.h"
#include "Made/Sites.h"
#include "Platform/Json.h"
#include "Screen.h"
#include "Sessions/Saved/ActivityLog.h"
#include "Shared/Workspaces/OfWorkspace.h"

class ArtifactsViewTest : public FolderTest {
protected:
    ArtifactsViewTest()
    {
        write("creations/tides/creation.json", R"({"blueprint": "report", "title": "Tides", "created": "2026-01-01T00:00:00Z"})");
        for (const char *name : {"a.png", "b.png"}) {
            write(name, "x");
            ActivityLog{folder.filePath("logs")}.add(
                "tool", "one", {{"tool", "Image"}, {"input", "x"}, {"summary", folder.filePath(name)}, {"succeeded", true}});
        }
        artifacts->refresh();
        EXPECT_TRUE(eventually([&] { return artifacts->items().size() == 3; }));
    }

    bool shows(Screen &screen, const QString &name)
    {
        return eventually([&] { return screen.named(name) != nullptr; });
    }

    const Workspace place{.handle = "trial", .folder = folder.path()};
    const std::shared_ptr<Artifacts> artifacts = ofWorkspace<Artifacts>(place);
    const std::shared_ptr<Sites> sites = ofWorkspace<Sites>(place);
};

TEST_F(ArtifactsViewTest, OpensAThingThatIsAskedForTogetherWithItsShelf)
{
    Screen screen("Made/ArtifactsView",
        {{"artifacts", QVariant::fromValue(artifacts.get())}, {"sites", QVariant::fromValue(sites.get())}, {"title", "Images"},
            {"shelf", ArtifactShelf::ImagesVideos}},
        {900, 600});
    QObject *view = screen.window.rootObject();
    EXPECT_TRUE(shows(screen, "Image: a.png"));
    EXPECT_FALSE(screen.named("Report: Tides"));

    view->setProperty("shelf", ArtifactShelf::Recent);
    view->setProperty("opening", folder.filePath("creations/tides"));
    view->setProperty("opening", ""); // as its window does once the thing is taken
    EXPECT_TRUE(shows(screen, "There's nothing to open yet: it isn't far enough along."));
    QTest::keyClick(&screen.window, Qt::Key_Escape);
    EXPECT_TRUE(shows(screen, "Report: Tides")); // the shelf, not the page before the shelf
    EXPECT_TRUE(eventually([&] { return !screen.named("Show in Files"); }));

    screen.press("Image: b.png");
    EXPECT_TRUE(shows(screen, "Quick Look"));
    QFile::remove(folder.filePath("b.png"));
    artifacts->refresh();
    EXPECT_TRUE(eventually([&] { return artifacts->items().size() == 2; }));
    EXPECT_TRUE(screen.named("Quick Look")); // the page stays
}

TEST_F(ArtifactsViewTest, LeadsFromADeepDiveToItsBundle)
{
    const SampleBundle sample;
    write("plan.json", JsonText::compact({{"bundle", sample.bundle.key()}}));
    const Artifact dive{
        .id = folder.path(), .title = "Brands", .kind = ArtifactKind::Knowledge, .creation = Creation{.folder = folder.path()}};
    const std::shared_ptr<Artifacts> studio = ofWorkspace<Artifacts>(sample.workspace);
    Screen screen("Made/ArtifactPage",
        {{"artifact", QVariant::fromValue(dive)}, {"artifacts", QVariant::fromValue(studio.get())},
            {"sites", QVariant::fromValue(sites.get())}},
        {900, 600});
    EXPECT_TRUE(shows(screen, "Open Bundle"));
}
