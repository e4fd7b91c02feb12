#include "Failing.h"
#include "Platform/Files.h"
#include "Records/StageCheck.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(StageChecks, AreReadFromTheirLines)
{
    const QList<std::pair<QString, StageCheck>> lines{
        {"json app.json name devices", {.kind = "json", .paths = {"app.json"}, .names = {"name", "devices"}}},
        {"links ./site more words", {.kind = "links", .paths = {"./site"}}},
        {" words  notes.md 300 ", {.kind = "words", .paths = {"notes.md"}, .minimum = 300}},
        {"sections NOTES.md The goal || Plan", {.kind = "sections", .paths = {"NOTES.md"}, .names = {"The goal", "Plan"}}},
        {"listed outline.json parts.chapters.file chapters",
            {.kind = "listed", .paths = {"outline.json", "chapters"}, .list = "parts.chapters", .field = "file"}},
        {"filmed script.json clips film.mp4", {.kind = "filmed", .paths = {"script.json", "clips", "film.mp4"}}},
        {"dived a.json b.json c.json review", {.kind = "dived", .paths = {"a.json", "b.json", "c.json"}, .option = "review"}},
        {"brand brand.json page", {.kind = "brand", .paths = {"brand.json", "page"}}},
        {"brand brand.json guide page", {.kind = "brand", .paths = {"brand.json", "guide"}, .option = "page"}},
        {"routes app.json pages make   serve now", {.kind = "routes", .paths = {"app.json"}, .list = "pages", .command = "make serve now"}},
        {"run   make  test ", {.kind = "run", .command = "make  test"}},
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

TEST(StageChecks, SayWhatTheirLineDemands)
{
    const std::pair<const char *, const char *> cases[] = {
        {"json app.json name devices", "app.json is valid JSON with “name”, “devices”"},
        {"words chapters 300", "chapters has at least 300 words (each file, for a folder)"},
        {"listed outline.json chapters.file text", "every file in outline.json's chapters is a file in text"},
        {"deck slides.json deck",
            "the presentation in deck has every slide in slides.json, and nothing on a slide runs off it, is too small to read, or fails "
            "to "
            "load"},
        {"brand brand.json guide page",
            "brand.json is a whole brand: a name, seven colors with enough contrast where one is read on another, fonts that end in a "
            "generic family, and two to five words for its voice; guide/logo.svg and guide/mark.svg are plain SVG files, and the guide "
            "page shows the logo and every color"},
        {"routes app.json pages make serve", "the program starts (make serve) and answers every GET in app.json's pages with a page"},
        {"run make test", "this command succeeds: make test"},
    };
    for (const auto &[line, summary] : cases)
        EXPECT_EQ(StageChecks::summary(StageChecks::parse(line)), summary);
}

TEST(StageChecks, FindAndNameTheTextsOfACreation)
{
    const QTemporaryDir folder;
    Files::makeFolder(folder.filePath("site/a"));
    Files::makeFolder(folder.filePath("site/.git"));
    for (const char *name : {"b.md", "a/c.TXT", ".hidden.md", ".git/d.md", "e.pdf"})
        Files::write(folder.filePath("site/") + name, "x");
    QStringList names;
    for (const QString &file : StageChecks::textFiles(folder.filePath("site"), folder.path()))
        names.append(StageChecks::name(file, folder.path()));
    EXPECT_EQ(names, (QStringList{"site/a/c.TXT", "site/b.md"}));
    EXPECT_EQ(StageChecks::fileNameProblem("cover.PNG", {"png", "jpg"}), std::nullopt);
    EXPECT_EQ(StageChecks::fileNameProblem("cover.gif", {"png", "jpg"}), "a name ending in .png, .jpg");
    EXPECT_EQ(StageChecks::limited(QStringList(40, "x")).last(), "… and 28 more like these.");
}
