#include "Failing.h"
#include "FolderTest.h"
#include "Made/MadeFile.h"
#include "Made/PassingFiles.h"
#include "Platform/ThisProgram.h"

#include <QDir>
#include <QTest>

class MadeFilesTest : public FolderTest {
protected:
    QString at(const QString &name) const { return Files::resolved(folder.path()) + '/' + name; }

    LiveItem step(const QString &tool, const QString &text, const QList<KeptVersion> &kept = {}, bool succeeded = true)
    {
        const bool isMedia = tool != "Write" && tool != "Edit";
        return {.id = ++steps,
            .kind = LiveItem::Tool,
            .text = tool,
            .input = isMedia ? "A lighthouse" : text,
            .summary = isMedia ? text : "Written",
            .succeeded = succeeded,
            .kept = kept};
    }

    // "1: a.png (copy of 1) Version 1 of 2"
    QStringList shown(const QList<LiveItem> &entries) const
    {
        QStringList lines;
        for (const auto &[entry, files] : MadeFiles::shown(entries, folder.path()).asKeyValueRange())
            for (const MadeByStep &made : files)
                lines.append(QString("%1: %2 %3 %4")
                                 .arg(entry)
                                 .arg(made.file.name(), made.file.copy.section('/', -1), made.file.versionWords())
                                 .simplified());
        return lines;
    }

    int steps = 0;
};

TEST_F(MadeFilesTest, AreShownAsTheyWereWhenTheyWereMade)
{
    for (const char *name :
        {"a.png", "kept/1.png", "kept/2.png", "kept/note.md", "kept/gone.mp3", "list.md", "kept/hand.md", "kept/list.md"})
        write(name, name);
    const auto kept = [&](const QString &file, const QString &copy) { return KeptVersion{at(file), at("kept/" + copy)}; };
    const QString picture = at("a.png") + " · 1024 × 1024 · 12 tokens";
    const QList<LiveItem> entries{
        step("Image", picture), // nothing was kept of it
        step("Image", picture, {kept("a.png", "1.png")}),
        step("Terminal", "make", {kept("note.md", "note.md"), kept("lost.png", "lost.png")}, false), // changed on the way
        step("Edit", "a.png", {kept("a.png", "2.png")}), step("Music", at("gone.mp3"), {kept("gone.mp3", "gone.mp3")}),
        step("Speech", at("never.mp3")), step("Write", "list.md", {kept("list.md", "note.md")}),
        step("Write", "list.md", {kept("list.md", "hand.md"), kept("list.md", "list.md")}), // the user had changed it
    };
    EXPECT_EQ(shown(entries),
        (QStringList{"2: a.png 1.png Version 2 of 3", "3: note.md note.md", "4: a.png Version 3 of 3", "5: gone.mp3 gone.mp3",
            "7: list.md note.md Version 1 of 3", "8: list.md hand.md Version 2 of 3", "8: list.md Version 3 of 3"}));
    const QList<MadeByStep> latest = MadeFiles::latest(entries, folder.path());
    ASSERT_EQ(latest.size(), 2);
    EXPECT_EQ(latest[0].id, 8);
    EXPECT_EQ(latest[1].id, 4);
}

TEST_F(MadeFilesTest, AreLentAsCopiesForAMonth)
{
    for (const char *name : {"1.md", "2.md"})
        write(name, "text");
    QTest::qSleep(20); // or the copies would seem to be as old
    const QString same = PassingFiles::lent(at("1.md"), "Plan.md"), changed = PassingFiles::lent(at("2.md"), "Plan.md");
    EXPECT_EQ(PassingFiles::lent(at("1.md"), "Plan.md"), same);
    QTest::qSleep(20);
    Files::write(changed, "more");
    const QString picture = ThisProgram::cacheFolder() + "/Previews/a.png";
    Files::makeFolder(QFileInfo(picture).path());
    Files::write(picture, "picture");

    const QDateTime now = QDateTime::currentDateTime();
    PassingFiles::clear(now.addDays(20));
    EXPECT_TRUE(QFileInfo::exists(same) && QFileInfo::exists(changed) && QFileInfo::exists(picture));
    PassingFiles::clear(now.addDays(40));
    EXPECT_FALSE(QFileInfo::exists(QFileInfo(same).path()) || QFileInfo::exists(picture));
    EXPECT_EQ(Files::read(changed), "more");
}

TEST_F(MadeFilesTest, LeaveOutWhatSaysNothingToPeople)
{
    const std::tuple<QString, QString, bool> cases[]{
        {"Write", "plan.md", true},
        {"Edit", "plan.md", true},
        {"Write", "README.md", false},
        {"Write", "data.json", false},
        {"Write", "logo.svg", true},
        {"Write", "song.mp3", false},
        {"Image", "sheet.pdf", false},
        {"Read", "plan.md", false},
    };
    for (const auto &[tool, name, isShown] : cases) {
        write(name, "x");
        EXPECT_EQ(shown({step(tool, tool == "Image" ? at(name) : name)}).size(), isShown) << qPrintable(tool + ' ' + name);
    }
}

// A page of theirs, or the notes of three months.
TEST_F(MadeFilesTest, ShowWhateverOfTheUsersWasWrittenOver)
{
    const auto kept = [&](const QString &file, const QString &copy) {
        write(file, "new");
        write("kept/" + copy, copy.toUtf8());
        return KeptVersion{at(file), at("kept/" + copy)};
    };
    const QList<LiveItem> entries{
        step("Write", "index.html", {kept("index.html", "hand.html"), kept("index.html", "new.html")}),
        step("Write", "NOTES.md", {kept("NOTES.md", "hand.md"), kept("NOTES.md", "new.md")}),
        step("Terminal", "make", {kept("a.csv", "1.csv"), kept("b.org", "1.org"), kept("a.csv", "2.csv"), kept("b.org", "2.org")}),
        step("Write", "other.html"),
        step("Edit", "main.py", {kept("main.py", "hand.py"), kept("main.py", "new.py")}),
    };
    EXPECT_EQ(shown(entries),
        (QStringList{"1: index.html hand.html Version 1 of 2", "1: index.html Version 2 of 2", "2: NOTES.md hand.md Version 1 of 2",
            "2: NOTES.md Version 2 of 2", "3: a.csv 1.csv Version 1 of 2", "3: a.csv Version 2 of 2", "3: b.org 1.org Version 1 of 2",
            "3: b.org Version 2 of 2"}));
}

TEST_F(MadeFilesTest, SayWhatTheyAre)
{
    const auto file = [](const QString &path) { return MadeFile{.path = path, .kind = MadeFileKind::of(path)}; };
    EXPECT_EQ(MadeFiles::caption("Image", "~/a.png · 1024 × 1024 · 1,290 tokens", file("a.png")), "Image · 1024 × 1024");
    EXPECT_EQ(MadeFiles::caption("Image", "~/a · b.png · 1024 × 1024", file("a · b.png")), "Image · 1024 × 1024");
    EXPECT_EQ(MadeFiles::caption("Speech", "~/a.mp3", file("a.mp3")), "Speech");
    EXPECT_EQ(MadeFiles::caption("Write", "Written", file("a.pdf")), "Document · PDF");
    EXPECT_EQ(MadeFiles::caption("Edit", "Changed", file("a.png")), "Image · PNG");
    EXPECT_EQ(MadeFiles::caption("Terminal", "Done", file("a.mp4")), "Video · MP4");
    EXPECT_EQ(MadeFiles::caption("Write", "", file("Makefile")), "Document");
}

TEST_F(MadeFilesTest, AreSavedWithoutLosingWhatStoodThere)
{
    write("a.png", "new");
    write("there.png", "old");
    EXPECT_EQ(failure([&] { MadeFiles::save(at("missing.png"), at("there.png")); }),
        "“missing.png” couldn't be read: No such file or directory.");
    EXPECT_EQ(Files::read(at("there.png")), "old");
    MadeFiles::save(at("a.png"), at("there.png"));
    EXPECT_EQ(Files::read(at("there.png")), "new");
    QFile::link(at("a.png"), at("link.png"));
    MadeFiles::save(at("a.png"), at("link.png"));
    EXPECT_EQ(Files::read(at("a.png")), "new");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden).size(), 3); // nothing half is left
}
