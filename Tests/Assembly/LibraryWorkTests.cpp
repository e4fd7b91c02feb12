#include "Connectors/MCP/MCP.h"
#include "Creations/Services.h"
#include "MediaVendors.h"
#include "Platform/Json.h"
#include "Tools/ToolTest.h"
#include "Wait.h"

// Each blueprint that comes with the program, worked from its start to the finished files.
class LibraryWork : public ToolTest {
protected:
    struct Work {
        const char *blueprint;
        QList<QMap<QString, QByteArray>> stages; // the files that are written in each
        QStringList leaves; // in the end
    };

    ToolOutput callHere(const QString &tool, const Json &input) const
    {
        return Workspaces::within({.handle = "trial", .folder = folder}, [&] { return call(tool, input); });
    }

    void work(const Work &work) const
    {
        const QString made = path("creations/") + work.blueprint;
        ASSERT_TRUE(callHere("start_creation", {{"blueprint", work.blueprint}, {"title", work.blueprint}}).succeeded);
        for (const auto &files : work.stages) {
            for (const auto &[name, contents] : files.asKeyValueRange())
                write("creations/" + QString(work.blueprint) + '/' + name, contents);
            const ToolOutput output = callHere("finish_stage", {{"creation", work.blueprint}});
            ASSERT_TRUE(output.succeeded) << work.blueprint << ": " << qPrintable(output.text);
        }
        EXPECT_EQ(callHere("finish_stage", {{"creation", work.blueprint}}).summary, "Already finished");
        for (const QString &file : work.leaves)
            EXPECT_TRUE(QFileInfo::exists(made + '/' + file)) << work.blueprint << ": " << qPrintable(file);
    }

    // A text with these headings.
    static QByteArray text(const QStringList &headings = {"Text"})
    {
        QByteArray text;
        for (const QString &heading : headings)
            text += "## " + heading.toUtf8() + "\n\n" + QByteArray("word ").repeated(300) + "\n\n";
        return text;
    }
};

TEST_F(LibraryWork, EndsWithFinishedFiles)
{
    const QByteArray words = QByteArray("word ").repeated(60),
                     knowledge = "---\ntype: Note\ntitle: A\ndescription: A\nsources:\n  - resource: \"https://a.test\"\n  - resource: "
                                 "\"https://b.test\"\n  - resource: \"https://c.test\"\n---\n\n" +
        words + words + words;
    const QByteArray drawing = "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 9 9'/>",
                     picture = MediaVendors::made({"-f", "lavfi", "-i", "color=red:size=64x64", "-frames:v", "1"}, "png");
    const QList<Work> works{
        {"checklist", {{{"CHECKLIST.md", "# Week\n- [ ] Milk\n"}}}, {"CHECKLIST.md"}},
        {"document", {{{"DOCUMENT.md", text()}}}, {"document.pdf", "document.docx"}},
        {"book",
            {{{"DIRECTION.md", text({"Idea", "Reader", "Voice", "Length", "Sample"})}},
                {{"NOTES.md", text()}, {"outline.json", R"({"title": "Sea", "chapters": [{"file": "01-a.md"}, {"file": "02-b.md"}]})"}},
                {{"chapters/01-a.md", "# A\n" + text()}, {"chapters/02-b.md", "# B\n" + text()}}, {}},
            {"MANUSCRIPT.md", "MANUSCRIPT.pdf"}},
        {"script",
            {{{"DIRECTION.md", text({"Story", "Form", "Tone", "People"})}}, {{"OUTLINE.md", text()}},
                {{"script.fountain", "Title: Sea\nAuthor: Bo\n\nINT. HOUSE - DAY\n\n" + text()}}},
            {"script.pdf"}},
        {"website",
            {{{"DIRECTION.md", text({"Purpose", "Pages", "Look", "Voice"})}}, {{"content/index.md", text()}},
                {{"site/index.html", "<a href='index.html'>" + words}}},
            {"site/index.html"}},
        {"webapp",
            {{{"DIRECTION.md", text({"Job", "People", "Data", "Limits"})}},
                {{"NOTES.md", text()}, {"app.json", R"({"name": "Notes", "pages": [{"path": "/"}], "actions": [], "keeps": []})"}}, {}},
            {"server.py", ".gitignore"}},
        {"app",
            {{{"DIRECTION.md", text({"Job", "Use", "Look", "Limits"})}},
                {{"app.json", R"({"name": "Counter", "data": [], "screens": [{"name": "counter", "purpose": "Counts"}]})"}},
                {{"AppUITests/tst_app.qml",
                    "import QtTest\nimport '..'\nTestCase { App { id: app } function test_a() { app.change({}) } }"}}},
            {"screenshots/counter.png", "start"}},
        {"audio",
            {{{"NOTES.md", text()},
                 {"script.json",
                     R"({"title": "Sea", "voices": [{"name": "Ana", "voice": "Kore"}], "segments": [{"file": "1.wav", "speaker": "Ana",
                     "text": "It is late."}]})"}},
                {{"sound/1.wav", MediaVendors::made({"-f", "lavfi", "-i", "sine=duration=1"}, "wav")}}, {}},
            {"audio.m4a", "TRANSCRIPT.md"}},
        {"comic",
            {{{"DIRECTION.md", text({"Story", "People", "Look", "Length"})}},
                {{"NOTES.md", text()},
                    {"script.json",
                        R"({"title": "Sea", "cast": [{"name": "Mara", "sheet": "m.png", "look": "a"}], "pages": [{"file": "01.svg",
                        "panels": [{"file": "a.png", "shape": "wide", "shot": "a"}]}]})"}},
                {{"cast/m.png", picture}}, {{"panels/a.png", picture}},
                {{"pages/01.svg", QByteArray(drawing).replace("/>", "><image href='../panels/a.png'/></svg>")}}},
            {"comic.pdf"}},
        {"film",
            {{{"DIRECTION.md", text({"Story", "Look", "Sound", "Length"})}},
                {{"NOTES.md", text()},
                    {"script.json", R"({"title": "Sea", "shots": [{"file": "1.mp4", "frame": "1.png", "seconds": 1, "shot": "a",
                     "action": "b"}]})"}},
                {{"frames/1.png", picture}},
                {{"clips/1.mp4", MediaVendors::made({"-f", "lavfi", "-i", "color=red:size=64x64:duration=1"}, "mp4")}}, {}},
            {"film.mp4"}},
        {"connector",
            {{{"connector.json",
                 R"({"name": "words", "description": "Use for counting words.", "tools": [{"name": "count_words", "changes": false,
                 "description": "Counts the words of a text.", "input": [{"name": "text", "type": "string", "about": "The text"}],
                 "try": {"text": "a b"}, "expects": "2 words"}]})"}},
                {}},
            {"../../extensions/servers/words/Server"}},
        {"brand",
            {{{"DIRECTION.md", text({"Idea", "People", "Voice", "Look"})}},
                {{"NOTES.md", text()}, {"brand.json", R"({"name": "Ferry", "colors": {"background": "#FFFFFF", "surface": "#FFFFFF", "text":
                     "#000000", "muted": "#000000", "primary": "#000000", "on_primary": "#FFFFFF", "accent": "#000000"}, "voice": ["a", "b"],
                     "type": {"heading": {"family": "serif"}, "body": {"family": "serif"}}})"},
                    {"guide/logo.svg", drawing}, {"guide/mark.svg", drawing}},
                {{"guide/index.html", "<link href='tokens.css'><img src='logo.svg'><img src='mark.svg'>#FFFFFF #000000"}}},
            {"guide/tokens.css"}},
        {"game", {{{"DIRECTION.md", text({"Game", "Controls", "Progress", "Look"})}}, {}}, {"game/kit.js"}},
        {"package",
            {{{"design.json",
                 R"({"name": "WordCount", "kind": "library", "summary": "Counts the words of texts", "api": [{"name": "count", "about": "a"}]})"}},
                {}},
            {"Sources/WordCount/__init__.py"}},
        {"motion",
            {{{"DIRECTION.md", text({"Message", "Place", "Look", "Motion"})}},
                {{"NOTES.md", text()}, {"storyboard.json", R"({"duration": 0.1, "width": 320, "height": 180, "scenes": []})"}},
                {{"animation/index.html", "<p style='animation: a 1s'>A</p><style>@keyframes a { to { opacity: 0; } }</style>"}}},
            {"animation.mp4"}},
        {"deep-dive",
            {{{"DIRECTION.md", text({"Subject", "Purpose", "Questions", "Depth"})}},
                {{"../../knowledge/sea/bundle.json", R"({"title": "Sea"})"},
                    {"plan.json",
                        R"({"subject": "Sea", "bundle": "sea", "depth": "quick", "questions": ["A?", "B?", "C?"], "documents": [
                        {"name": "a", "type": "Note", "title": "A", "covers": "A", "answers": [1, 2, 3]},
                        {"name": "b", "type": "Note", "title": "B", "covers": "B"}, {"name": "c", "type": "Note", "title": "C", "covers": "C"}]})"}},
                {{"../../knowledge/sea/a.md", knowledge}, {"../../knowledge/sea/b.md", knowledge}, {"../../knowledge/sea/c.md", knowledge},
                    {"sources.json",
                        R"({"sources": [{"title": "1", "url": "https://a.test"}, {"title": "2", "url": "https://b.test"},
                        {"title": "3", "url": "https://c.test"}]})"}},
                {{"../../knowledge/sea/overview.md", "[A](a.md) [B](b.md) [C](c.md)"}, {"../../knowledge/sea/open-questions.md", "None"},
                    {"REVIEW.md", text()}}},
            {"BUNDLE.md", "../../knowledge/sea/sources.md"}},
        {"report",
            {{{"DIRECTION.md", text({"Question", "Reader", "Scope", "Length"})}},
                {{"sources.json",
                    R"({"question": "A?", "sources": [{"id": 1, "title": "A", "url": "https://a.test"}, {"id": 2, "title": "B", "url": "https://b.test"}],
                    "findings": [{"claim": "A", "sources": [1, 2]}]})"}},
                {{"REPORT.md", text() + "[1, 2]"}}},
            {"report.pdf"}},
        {"presentation",
            {{{"DIRECTION.md", text({"Message", "Audience", "Length", "Look"})}},
                {{"slides.json", R"({"title": "A", "slides": [{"title": "A", "layout": "title", "shows": "A", "notes": "A"}]})"}}, {}},
            {"presentation.pdf"}},
        {"spreadsheet",
            {{{"data.csv", "A,B\n1,2\n"}, {"sheet.json", R"({"columns": [{"name": "A"}, {"name": "B", "formula": "[A] * 2"}]})"}}},
            {"spreadsheet.xlsx"}},
        {"skill",
            {{{"skill/SKILL.md", "---\nname: weekly\ndescription: Writes the weekly update. Use when a week has ended.\n---\n" + words}}},
            {"../../extensions/skills/weekly/SKILL.md"}},
        {"blueprint",
            {{{"NOTES.md", text({"Result", "Stages", "Quality"})}},
                {{"blueprint/BLUEPRINT.md",
                     "---\nname: minutes\ndescription: Makes the minutes of a meeting. Use for notes that others will read "
                     "later.\n---\n" +
                         words},
                    {"blueprint/stages/1-draft.md",
                        "---\ndescription: Writes the minutes down\nproduces: NOTES.md\nchecks: words NOTES.md 9\n---\n" + words}}},
            {"../../extensions/blueprints/minutes/BLUEPRINT.md"}},
    };
    EXPECT_EQ(works.size(), Blueprints::discover().blueprints.size());
    for (const Work &each : works)
        awaited([&] { work(each); });
    EXPECT_EQ(Files::existingText(path("creations/book/MANUSCRIPT.md")).count("\n\n# B\n"), 1);
    Services::stopAll();
    MCP::stop();
}
