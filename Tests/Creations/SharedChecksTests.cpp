#include "Creations/FinishStage.h"
#include "Failing.h"
#include "FolderTest.h"

class SharedChecks : public FolderTest {
protected:
    // What a check says, or fails with.
    QString found(const QString &line) const
    {
        QStringList problems;
        const QString trouble = failure([&] { problems = StageChecks::found(StageChecks::parse(line), {.folder = folder.path()}); });
        return problems.join('|') + trouble;
    }
};

TEST_F(SharedChecks, NameEachThingThatIsWrong)
{
    write("app.json", R"({"name": null, "parts": [{"chapters": [{"file": "one.md"}, {"file": "../two.md"}, {"file": "three.md"}]}]})");
    write("list.json", "[1]");
    write("broken.json", "{");
    write("NOTES.md", "Before\n## goal ##\r\nText\n## Plan\n\n### Steps\nMore");
    write("chapters/one.md", "Four  words\nare here");
    write("letter.md", "Dear [[ name ]], it is [[date]].");
    write("TODO.md", "# Week\n- [ ] Milk\nBread");
    write("data.csv", "Gr\xfc\n1\n"); // as spreadsheet programs on Windows save it
    const std::pair<const char *, const char *> cases[] = {
        {"json app.json name devices", "app.json needs “devices”."},
        {"json list.json", ""},
        {"json list.json name devices", "list.json must be a JSON object with name, devices."},
        {"json broken.json", "broken.json isn't valid JSON."},
        {"json none.json", "none.json is missing."},
        {"table data.csv app.json", "data.csv can't be read: save it as UTF-8 text."},
        {"words chapters 4", ""},
        {"words chapters 5", "chapters/one.md has 4 words; it needs at least 5."},
        {"words drafts 1", "drafts has nothing in it yet."},
        {"sections NOTES.md Goal | Plan | End",
            "NOTES.md's “Plan” section is empty.|NOTES.md needs a section called “End” (a heading on its own line: ## End)."},
        {"listed app.json parts.chapters.file chapters",
            "app.json: item 2 of “parts.chapters” needs a “file” (a file's name).|chapters/three.md isn't there yet (it's listed in "
            "app.json)."},
        {"listed app.json acts.file chapters", "app.json needs a list called “acts”, with at least one item."},
        {"filled letter.md",
            "letter.md still has 2 blanks to fill in: [[name]], [[date]]. Ask the user for what goes in each (in one message), or take out "
            "the sentence that needs it."},
        {"checklist TODO.md", "TODO.md: Line 3: “Bread” isn't a title (# …), a section (## …), an item (- [ ] …) or an indented note."},
        {"run echo 2 tests failed; exit 2", "The check “echo 2 tests failed; exit 2” failed: 2 tests failed"},
        {"run false", "The check “false” failed."},
        {"run true", ""},
    };
    for (const auto &[line, problems] : cases)
        EXPECT_EQ(found(line), problems) << line;
}

TEST_F(SharedChecks, FollowLinksAsBrowsersDo)
{
    write("site/about us.html", "<a href='#top'>");
    write("site/docs/index.html", R"(<a href="../about%20us.html"> <a href="../../../docs/"> <img src = "/logo.png?v=2">)");
    write("site/index.html", R"(<a href="about us.html#team"><a href="docs"><a href="mailto:x"><a href="//cdn/x.js"><a href="gone.html#a">
        <a href="../NOTES.md"><script src="a&amp;b.js"></script>)");
    write("site/a&b.js", "1");
    write("NOTES.md", "Not served");
    EXPECT_EQ(found("links site"),
        "docs/index.html links to /logo.png?v=2, which isn't there.|index.html links to gone.html#a, which isn't there.|index.html links "
        "to "
        "../NOTES.md, which isn't there.");
}

TEST_F(SharedChecks, AskARunningProgramForItsPages)
{
    write("serve.py", R"(import http.server, os
class Pages(http.server.BaseHTTPRequestHandler):
    def do_GET(self):
        self.send_response(404 if self.path == '/gone' else 200)
        self.send_header('Content-Type', 'application/json' if self.path == '/data' else 'text/html; charset=utf-8')
        self.end_headers()
        self.wfile.write(b'Nothing' if self.path == '/gone' else b'')
http.server.HTTPServer(('127.0.0.1', int(os.environ['PORT'])), Pages).serve_forever())");
    write("app.json", R"({"none": [], "pages": [{"path": "/"}, {"path": "/gone"}, {"path": "/data"}, {"method": "post", "path": "/gone"},
        {"path": "/items/{id}"}]})");
    EXPECT_EQ(found("routes app.json pages python3 serve.py"),
        "GET /gone answered 404: Nothing|GET /data is listed as a page but answered application/json: a page is text/html.");
    EXPECT_EQ(found("routes app.json none python3 serve.py"), "app.json needs a list called “none”, with at least one item.");
}
