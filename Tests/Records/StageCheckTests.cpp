#include "Failing.h"
#include "Platform/Files.h"
#include "Records/StageCheck.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using Kind = StageCheck::Kind;

TEST(StageChecks, AreReadFromTheirLines)
{
    const QList<std::pair<QString, StageCheck>> lines{
        {"json app.json name devices", {.kind = Kind::Json, .paths = {"app.json"}, .names = {"name", "devices"}}},
        {"links ./site more words", {.kind = Kind::Links, .paths = {"./site"}}},
        {" words  notes.md 300 ", {.kind = Kind::Words, .paths = {"notes.md"}, .minimum = 300}},
        {"sections NOTES.md The goal || Plan", {.kind = Kind::Sections, .paths = {"NOTES.md"}, .names = {"The goal", "Plan"}}},
        {"listed outline.json parts.chapters.file chapters",
            {.kind = Kind::Listed, .paths = {"outline.json", "chapters"}, .list = "parts.chapters", .field = "file"}},
        {"filmed script.json clips film.mp4", {.kind = Kind::Filmed, .paths = {"script.json", "clips", "film.mp4"}}},
        {"dived a.json b.json c.json review", {.kind = Kind::Dived, .paths = {"a.json", "b.json", "c.json"}, .option = "review"}},
        {"brand brand.json page", {.kind = Kind::Brand, .paths = {"brand.json", "page"}}},
        {"brand brand.json guide page", {.kind = Kind::Brand, .paths = {"brand.json", "guide"}, .option = "page"}},
        {"routes app.json pages make   serve now",
            {.kind = Kind::Routes, .paths = {"app.json"}, .list = "pages", .command = "make serve now"}},
        {"run   make  test ", {.kind = Kind::Run, .command = "make  test"}},
    };
    for (const auto &[line, check] : lines)
        EXPECT_EQ(StageChecks::parse(line), check) << qPrintable(line);
}

TEST(StageChecks, SayWhatIsWrongWithALine)
{
    const QList<std::pair<QString, QString>> lines{
        {"  ", "an empty check"},
        {"json", "“json” needs a path"},
        {"links ../site", "“../site” must be a path inside the creation's folder"},
        {"deck slides.json a/../b", "“a/../b” must be a path inside the creation's folder"},
        {"words notes.md 0", "“words notes.md 0” needs a path and a number of words"},
        {"words notes.md many", "“words notes.md many” needs a path and a number of words"},
        {"sections NOTES.md Goal | | Plan",
            "“sections NOTES.md Goal | | Plan” needs a file and its sections: sections NOTES.md Goal | Plan"},
        {"listed a.json .file b",
            "“listed a.json .file b” needs a JSON file, list.field and a folder: listed outline.json chapters.file chapters"},
        {"dived a b c Review",
            "“dived a b c Review” needs the plan, the sources and the inventory, and can end in review: dived plan.json sources.json "
            "before.json review"},
        {"brand brand.json guide pages",
            "“brand brand.json guide pages” needs the brand's JSON file, and can name its folder, and “page” after that: brand brand.json "
            "guide page"},
        {"table data.csv", "“table data.csv” needs a CSV file and the JSON file that describes it: table data.csv sheet.json"},
        {"run", "“run” needs a command"},
        {"Words notes.md 300",
            "there's no check called “Words” (json, links, checklist, words, sections, listed, table, comic, lettered, film, filmed, "
            "audio, recorded, planned, dived, app, shown, used, slides, deck, connector, serves, package, packaged, research, cited, "
            "brand, plays, routes, filled, skill, blueprint, run)"},
    };
    for (const auto &[line, message] : lines)
        EXPECT_EQ(failure([line = line] { StageChecks::parse(line); }), message);
}

TEST(StageChecks, FindAndNameTheTextsOfACreation)
{
    const QTemporaryDir folder;
    Files::makeFolder(folder.filePath("site/a"));
    Files::makeFolder(folder.filePath("site/.git"));
    for (const char *name : {"b.md", "a/c.TXT", ".hidden.md", ".git/d.md", "e.pdf"})
        Files::write(folder.filePath("site/") + name, "x");
    QStringList names;
    for (const QString &file : StageChecks::textFiles(folder.filePath("site")))
        names.append(StageChecks::name(file, folder.path()));
    EXPECT_EQ(names, (QStringList{"site/a/c.TXT", "site/b.md"}));
    EXPECT_EQ(StageChecks::fileNameProblem("cover.PNG", {"png", "jpg"}), std::nullopt);
    EXPECT_EQ(StageChecks::fileNameProblem("cover.gif", {"png", "jpg"}), "a name ending in .png, .jpg");
    EXPECT_EQ(StageChecks::limited(QStringList(40, "x")).last(), "… and 28 more like these.");
}
