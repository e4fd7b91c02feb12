#include "Creations/FinishStage.h"
#include "FolderTest.h"

class ComicOf : public FolderTest {
protected:
    QString found(const QString &line) const { return StageChecks::found(StageChecks::parse(line), {.folder = folder.path()}).join('|'); }
};

TEST_F(ComicOf, HasAScriptThatSaysWhatItLacks)
{
    const std::pair<const char *, const char *> cases[] = {
        {R"({"title": "Sea", "cast": [{"name": "Mara", "sheet": "mara.png", "look": "Tall"}], "pages": [{"file": "01.svg", "panels": [
            {"file": "01-1.png", "shape": "wide", "shot": "The sea", "cast": ["MARA"], "lines": [{"kind": "caption", "text": "Dawn"}]}]}]})",
            ""},
        {"{}",
            "script.json needs a “title”.|script.json needs “cast”: a list of the characters, each with “name”, “sheet” and "
            "“look”.|script.json "
            "needs “pages”: a list of pages, each with “file” and “panels”."},
        {R"({"title": "Sea", "cast": [{"name": "Mara", "sheet": "mara.gif", "look": "Tall"}, {"name": "mara", "sheet": "m.png", "look": "a"}],
            "pages": [{"file": "01.svg", "panels": [{"file": "a.png", "shape": "Wide", "shot": "a", "cast": ["Bo"], "lines": [{"text": "Hi"}]}]},
            {"file": "02.svg", "panels": [{"file": "A.png", "shape": "tall", "shot": "a", "lines": [{"kind": "song", "text": "La"}]}]}]})",
            "script.json: Mara needs a “sheet”: a name ending in .png, .jpg, .jpeg, .webp, such as mara.png.|script.json: two cast members "
            "are "
            "called mara.|script.json: page 1, panel 1 needs a “shape”: wide, tall, square, banner or column.|script.json: page 1, panel 1 "
            "names Bo, who isn't in the cast. Add them to “cast”, or take them out of the panel's.|script.json: page 1, panel 1, line 1 "
            "needs "
            "“who”: the one speaking.|script.json: two panels are called A.png.|script.json: page 2, panel 1, line 1: a “kind” is speech, "
            "shout, thought, caption or sound."},
    };
    for (const auto &[script, problems] : cases) {
        write("script.json", script);
        EXPECT_EQ(found("comic script.json"), problems);
    }
}

TEST_F(ComicOf, HasPagesWithEveryPanelAndEveryLine)
{
    write(
        "script.json", R"({"pages": [{"file": "01.svg", "panels": [{"file": "a 1.png", "lines": [{"text": "Hello, world!"}, {"text": "…"}]},
        {"file": "b.png", "lines": [{"text": "你好，世界"}]}]}, {"file": "02.svg"}, {"file": "../03.svg"}]})");
    write("panels/a 1.png", "1");
    write("panels/b.png", "1");
    const QByteArray page = "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 9 9'>";
    write("pages/01.svg",
        page +
            "<image href='../panels/a%201.png'/><g><image href='../panels/b.png'/></g><text>HELLO</text><text><tspan>WORLD</tspan></text>"
            "<text>你好</text><text>世界</text></svg>");
    EXPECT_EQ(found("lettered script.json pages"), "pages/02.svg isn't there yet.");
    write("pages/02.svg", page + "<text>A & B</text></svg>");
    write("pages/01.svg",
        page +
            "<script/><image href='data:a'/><image href='/etc/a.png'/><image href='../panels/c.png'/><image "
            "href='../panels/b.png'/><text>Hello</text><text>你好世界</text></svg>");
    const QString problems = found("lettered script.json pages");
    EXPECT_TRUE(problems.startsWith("pages/01.svg has a <script> or <foreignObject> in it: a page is shapes, pictures and text "
                                    "only.|pages/01.svg has a picture embedded in "
                                    "it: link to the panel's file instead (href=\"../panels/…\"); the harness embeds them at the "
                                    "end.|pages/01.svg links to /etc/a.png: a "
                                    "page shows only this comic's own pictures, by relative path.|pages/01.svg links to ../panels/c.png, "
                                    "which isn't there.|pages/01.svg "
                                    "doesn't show panel 1: place it with <image href=\"../panels/a 1.png\" …>.|pages/01.svg is missing a "
                                    "line of panel 1: “Hello, world!”. "
                                    "Letter it as Hello, world!, word for word (or change the script first).|pages/02.svg isn't "
                                    "well-formed XML, so nothing can draw it: "))
        << qPrintable(problems);
}
