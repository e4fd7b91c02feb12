#include "Failing.h"
#include "FolderTest.h"
#include "Records/Creation.h"

using CreationRecords = FolderTest;

TEST_F(CreationRecords, AreReadForgivinglyAndInTheOrderOfTheirMaking)
{
    write("b/creation.json", R"({"blueprint": "deck", "created": "2026-03-01T09:30:00Z", "title": "Second",
        "finished": {"draft": "2026-03-02T10:00:00Z", "review": "soon"}, "uses": ["knowledge:notes"]})");
    write("a/creation.json", R"({"blueprint": "deck", "created": "2026-03-01T09:30:00Z"})");
    write("old/creation.json", R"({"blueprint": "deck", "finished": 3})");
    write("other/creation.json", R"({"title": "No blueprint"})");
    write("broken/creation.json", "{");
    const QList<Creation> found = Creations::discover(folder.path());
    ASSERT_EQ(found.size(), 3);
    EXPECT_EQ(found[0].handle, "old");
    EXPECT_EQ(found[1].title, "a");
    EXPECT_EQ(found[2].finished.keys(), QStringList{"draft"});
    EXPECT_EQ(found[2].uses, QStringList{"knowledge:notes"});
    EXPECT_EQ(Creations::allowRules(folder.path()).mid(0, 2),
        (QStringList{"Read(" + folder.filePath("old") + "/**)", "Edit(" + folder.filePath("old") + "/**)"}));

    Creation changed = found[0];
    changed.opinions["draft"] = {"Too long"};
    Creations::save(changed);
    EXPECT_EQ(Creations::named("OLD", folder.path()), changed);
}

TEST_F(CreationRecords, AreUndoneToTheirFirstSavePointAndNoFurther)
{
    write("site/creation.json", R"({"blueprint": "website", "title": "Site"})");
    const Creation site = *Creations::named("site", folder.path());
    const auto undo = [&] { return Creations::undo(site, "Ada"); };
    EXPECT_EQ(failure(undo), "Site has no history: it was made before creations kept one.");
    Creations::savePoint("Start Site", site, "Ada");
    EXPECT_EQ(failure(undo), "There's no history to undo.");
    write("site/index.html", "1");
    EXPECT_EQ(undo(), "the changes since “Start Site”");
    EXPECT_FALSE(QFile::exists(folder.filePath("site/index.html")));
    write("site/index.html", "2");
    Creations::savePoint("Draft", site, "Ada");
    EXPECT_EQ(undo(), "“Draft”");
    EXPECT_FALSE(QFile::exists(folder.filePath("site/index.html")));
    EXPECT_EQ(Creations::history(site, 9).size(), 3);
    EXPECT_EQ(Creations::read(site.folder), site);
}
