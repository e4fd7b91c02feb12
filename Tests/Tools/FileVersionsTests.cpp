#include "Tools/FileVersions.h"

#include "Platform/Files.h"
#include "Tools/KeptCopy.h"
#include "Tools/ToolOutput.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(FileVersions, KeepsWhatToolsMadeOfAFile)
{
    const QTemporaryDir place;
    const QString work = Files::resolved(place.path()), file = work + "/notes/plan.MD", folder = FileVersions::folder("s", work);
    const ToolOutput done{.text = "", .summary = "1 line"};
    Files::makeFolder(work + "/notes");
    Files::write(file, "one");

    const QList<KeptVersion> first = FileVersions(folder).kept("Write", "notes/plan.MD", done, work);
    ASSERT_EQ(first.size(), 1);
    EXPECT_EQ(first[0].file, file);
    EXPECT_TRUE(first[0].copy.endsWith(".md"));
    EXPECT_EQ(Files::read(first[0].copy), "one");

    FileVersions later(folder); // a session that was opened again
    EXPECT_EQ(later.kept("Edit", "notes/plan.MD", done, work), first);
    Files::write(file, "another");
    const QList<KeptVersion> second = later.kept("Terminal", "sed", done, work);
    ASSERT_EQ(second.size(), 1);
    EXPECT_EQ(Files::read(second[0].copy), "another");
    EXPECT_TRUE(later.kept("Terminal", "sed", done, work).isEmpty());
    EXPECT_TRUE(later.kept("Write", "a.py", done, work).isEmpty());
    EXPECT_EQ(QDir(folder).entryList(QDir::Files).size(), 3); // with the index
}

TEST(FileVersions, KeepWhatTheUserWroteBeforeAToolWritesOverIt)
{
    const QTemporaryDir place;
    const QString work = Files::resolved(place.path()), file = work + "/list.md";
    FileVersions versions(work + "/versions");
    EXPECT_EQ(versions.found("Write", "list.md", work), std::nullopt);
    Files::write(file, "by an agent");
    versions.kept("Write", "list.md", {.text = "", .summary = "1 line"}, work);
    EXPECT_EQ(versions.found("Edit", "list.md", work), std::nullopt); // there is a copy
    Files::write(file, "by hand");
    EXPECT_EQ(versions.found("Read", "list.md", work), std::nullopt);
    const std::optional<KeptVersion> found = versions.found("Write", "list.md", work);
    ASSERT_TRUE(found);
    EXPECT_EQ(Files::read(found->copy), "by hand");

    // As another system spells it.
    Files::write(work + "/U\u0308bersicht.md", "by hand, elsewhere");
    EXPECT_TRUE(versions.found("Write", QString("\u00dcbersicht.md"), work));

    Files::write(work + "/cover.png", "retouched by hand");
    for (const auto &[tool, input] : {std::pair("Edit", "cover.png"), {"Image", "cover.png · draft"}}) {
        const std::optional<KeptVersion> picture = versions.found(tool, input, work);
        ASSERT_TRUE(picture);
        EXPECT_EQ(Files::read(picture->copy), "retouched by hand");
        EXPECT_FALSE(hasKeptCopy(work + "/cover.png", versions)); // the call itself still asks whether it may be replaced
    }
}

TEST(KeptVersion, ComesBackFromASummary)
{
    const QList<KeptVersion> versions{{"/a|b>c]/ü %.md", "/v/1.md"}, {"/b", "/v/2"}};
    EXPECT_EQ(KeptVersion::parse(KeptVersion::marked("2 lines", versions)), std::pair(QString("2 lines"), versions));
    EXPECT_TRUE(KeptVersion::parse(KeptVersion::marked("A server's words [kept:/mine>/theirs]", {})).second.isEmpty());
    for (const QString summary : {"x [kept:a]", "x [kept:a>b] y", "x"})
        EXPECT_EQ(KeptVersion::parse(summary), std::pair(summary, QList<KeptVersion>()));
}
