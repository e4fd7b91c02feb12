/*
 * Checks a package in two stages: first whether its design says enough, then whether the package
 * builds, passes its tests and behaves as the design's usages claim. Designs are one good example
 * with a patch merged in, and packages are the starter, copied into the test's folder and changed
 * there. Problems are joined with a bar, and an empty string means there are none.
 */
#include "Creations/Kinds/Packages/PackageKit.h"
#include "FolderTest.h"
#include "Platform/Json.h"
#include "Platform/ThisProgram.h"

class PackageOf : public FolderTest {
protected:
    PackageOf() { Files::copy(ThisProgram::resource("library/package/starter"), folder.path()); }

    static Json design(const char *change = "{}")
    {
        // The four usages cover help, a file, standard input and a failure. The apostrophe in
        // it's.txt has to survive on the way to the command, and a usage without a status expects
        // 0.
        Json design =
            *JsonText::read(R"json({"name": "WordCount", "kind": "tool", "summary": "Counts the words of texts", "tool": "wordcount",
            "api": [{"name": "count(text)", "about": "How many"}], "usage": [{"run": ["--help"], "expects": "USAGE: wordcount"},
            {"run": ["it's.txt"], "files": {"it's.txt": "Two words"}, "expects": "2"}, {"run": [], "input": "a b c", "expects": "3"},
            {"run": ["none"], "expects": "can't be read", "status": 1}]})json");
        // A merge patch replaces arrays whole and removes a key whose value is null. So "usage":
        // null takes out all usages, and a patch with one api entry leaves just that one.
        design.merge_patch(*JsonText::read(change));
        return design;
    }
    static QString designed(const char *change) { return PackageKit::designProblems(design(change), "design.json").join('|'); }
    QString built(const char *change = "{}") const
    {
        return PackageKit::builtProblems(design(change), "design.json", folder.path()).join('|');
    }
    void change(const QString &name, const QByteArray &from, const QByteArray &to) const
    {
        // Changes are written to the package and add up within a test, unlike those to the design,
        // which starts afresh on each call.
        QByteArray text = *Files::read(folder.filePath(name));
        ASSERT_TRUE(text.contains(from));
        write(name, text.replace(from, to));
    }
};

TEST_F(PackageOf, HasADesignThatSaysWhatItLacks)
{
    // The patches break several fields at once, so they also fix the order of the messages. The
    // third is a library: it isn't asked for usages, nor is its odd tool name held against it. In
    // the fourth, a/b is accepted while a path with .. inside it and one that begins with ~ are
    // not.
    const std::pair<const char *, const char *> cases[] = {
        {"{}", ""},
        {R"json({"name": "wordCount", "kind": "Tool", "summary": " 14 characters ", "api": ["count"]})json",
            "design.json needs a “name”: the package's, and its library's as code imports it, in capitalized words run together "
            "(WordCount).|design.json needs a “kind”: library (code other code uses) or tool (a command run in a terminal).|design.json "
            "needs "
            "a “summary”: what it does, in a sentence.|design.json needs “api”: what the library offers (each type or function's “name” "
            "and "
            "what it's “about”). A tool has one too: its logic is a library, so it can be tested."},
        {R"json({"kind": "library", "tool": "Word Count", "usage": null, "api": [{"name": "+", "about": "Adds"}]})json",
            "design.json: api 1 needs a “name” (a class's, or a function's as it's called: count(text)) and “about”."},
        {R"json({"tool": "../x", "usage": [{"run": "--help", "expects": "a", "files": {"a/../b": "", "~/a": "", "a/b": ""}}, {"run": [], "expects": "", "status": 1}]})json",
            "design.json needs “tool”: the command's name as it's typed, in lowercase letters, numbers and hyphens "
            "(wordcount).|design.json "
            "needs “usage”: at least three ways the tool is run, each with its arguments (“run”) and what its output must hold "
            "(“expects”): "
            "its help, its main use, and something going wrong.|design.json: usage 1 needs “run”: the arguments, as a list of strings ([] "
            "for none).|design.json: usage 1's file “a/../b” has to be a plain path, inside the folder the tool is run in.|design.json: "
            "usage 1's file “~/a” has to be a plain path, inside the folder the tool is run in.|design.json: usage 2 needs “expects”: "
            "words "
            "its output is sure to hold."},
    };
    for (const auto &[change, problems] : cases)
        EXPECT_EQ(designed(change), problems);
    const std::pair<const char *, const char *> names[] = {
        {"count(text)", "count"}, {"Text.count(words)", "count"}, {"Größe", "Größe"}, {"(", ""}};
    // What counts is the name after the dot and before the parenthesis: Text.count(words) gives
    // count. Letters outside ASCII stay, and a lone parenthesis leaves nothing.
    for (const auto &[name, identifier] : names)
        EXPECT_EQ(PackageKit::identifier(name), identifier);
}

TEST_F(PackageOf, IsBuiltTestedAndRunAsItsDesignSays)
{
    EXPECT_EQ(built(), "");
    // Building and running Python usually leaves compiled files behind, and the package has to
    // stay without them.
    EXPECT_FALSE(QFileInfo::exists(folder.filePath("Sources/WordCount/__pycache__")));
    // The usages here replace the good ones. With no input the tool counts 0 words and ends with
    // status 0, so the second fails on its output and the third only on its status. Of the two
    // functions, main() is found and split isn't.
    EXPECT_EQ(
        built(R"json({"usage": [{"run": ["none"], "expects": "a"}, {"run": [], "expects": "7"}, {"run": [], "expects": "0", "status": 1}],
            "api": [{"name": "main()", "about": "a"}, {"name": "split(text)", "about": "a"}]})json"),
        "design.json lists split(text) in the API, but Sources/WordCount declares no split.|Usage 1 (wordcount none) ended with status 1, "
        "and design.json says 0. It wrote: wordcount: none can't be read: [Errno 2] No such file or directory: 'none'|Usage 2 (wordcount) "
        "didn't write “7”. It wrote: 0|Usage 3 (wordcount) ended with status 0, and design.json says 1. It wrote: 0");

    change("Tests/test_wordcount.py", "\"Two words\"), 2", "\"Two words\"), 3");
    EXPECT_TRUE(built().startsWith("The tests fail:\n") && built().contains("AssertionError: 2 != 3"));
    // The test changed above is still wrong, but a missing parenthesis is reported as a failed
    // build, before the tests come into it.
    change("Sources/WordCount/__init__.py", "def count(text)", "def count(text");
    EXPECT_TRUE(built().startsWith("The package doesn't build:\n") && built().contains("SyntaxError")) << qPrintable(built());
    // The syntax error is still there too, yet only the two problems of the project file are
    // listed: they are settled before the build.
    change("pyproject.toml", "[project.scripts]", "dependencies = [\"requests\"]\n[scripts]");
    EXPECT_EQ(built(),
        "pyproject.toml depends on other packages: this one uses only what ships with Python and the system. Take the dependencies "
        "out.|pyproject.toml needs the command wordcount under [project.scripts], made from main() in Sources/WordCount/__main__.py: "
        "wordcount = \"WordCount.__main__:main\".");
    // An empty list of dependencies is fine. With the command's table back, the build is tried
    // again and the syntax error returns.
    change("pyproject.toml", "[\"requests\"]\n[scripts]", "[]\n[project.scripts]");
    EXPECT_TRUE(built().startsWith("The package doesn't build:\n"));
}

TEST(PackageKit, CountsTestsByTheSummaryOfAllOfThem)
{
    // Two summaries, of 2 and 5 tests, count as 5 and not as 7.
    EXPECT_EQ(PackageKit::testsRun("..\nRan 2 tests in 0.1s\n\nOK\n.....\nRan 5 tests in 0.2s\n\nOK\n"), 5);
    EXPECT_EQ(PackageKit::testsRun("Nothing"), 0);
}
