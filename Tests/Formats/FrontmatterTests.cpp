#include "Formats/Frontmatter.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Frontmatter, ReadsTheSettingsOfABlock)
{
    const std::pair<QString, Frontmatter::Value> cases[] = {
        {"key: Foo: bar", "Foo: bar"},
        {"key:Foo", "Foo"},
        {"key: A\nkey: B", "B"},
        {"# key: x\n key: y\nkey\nkey: z\n  ignored: here", "z"},
        {R"(key: "say \"hi\"")", R"(say "hi")"},
        {"key: 'it''s'", "it's"},
        {"key: \"open'", "\"open'"},
        {"key: [a, 'b c',, d]", "a b c d"},
        {"key: [a, , d]", "a  d"},
        {"key: [[a]]", "a"},
        {"key: |\n  line one\n\n  line two\n\nnext: x", "line one\n\nline two"},
        {"key: >\n  line one\n\n  line two", "line one  line two"},
        {"key:\n- a\n- b: c\nnext: x", QStringList{"a", "b: c"}},
        {"key:\n  - One\n\n  - 'two'\n", QStringList{"One", "two"}},
        {"key:\n  -two", Frontmatter::Map{}},
        {"key:\n  - a\n  b: 'c: d'", Frontmatter::Map{{"b", "c: d"}}},
    };
    for (const auto &[header, value] : cases)
        EXPECT_EQ(Frontmatter::read("---\n" + header + "\n---\n")->fields.value("key"), value) << qPrintable(header);
}

TEST(Frontmatter, FindsTheBlockAndTheBody)
{
    EXPECT_EQ(Frontmatter::read(" --- \r\nname: A\r\n---\r\n\r\nBody\r\nmore\r\n")->body, "Body\nmore");
    EXPECT_EQ(Frontmatter::read("---\n---\nHi"), (Frontmatter{.fields = {}, .body = "Hi"}));
    for (const QString text : {"", "---", "\n---\n---\n", "---\nname: A\n----\n"})
        EXPECT_EQ(Frontmatter::read(text), std::nullopt) << qPrintable(text);
}

TEST(Frontmatter, ReadsNamesHoweverTheyAreWritten)
{
    for (const QString written : {" calendar, github", " [Calendar, github]", " Calendar GitHub", "\n  - Calendar\n  - GitHub"})
        EXPECT_EQ(Frontmatter::read("---\nkey:" + written + "\n---")->names("key"), (QStringList{"calendar", "github"}));
    EXPECT_EQ(Frontmatter::read("---\nkey:\n---")->names("key"), QStringList());
    EXPECT_EQ(Frontmatter::read("---\nkey:\n  a: b\n---")->names("key"), std::nullopt);
}

TEST(Frontmatter, WritesLinesThatEveryReaderTakesForTheSameText)
{
    const std::pair<QString, QString> cases[] = {
        {"Ada's 2nd (C# & co.), 24/7", "Ada's 2nd (C# & co.), 24/7"},
        {"", ""},
        {"Bell\a rings", "Bell rings"},
        {"Reads:\n mail #1", R"("Reads: mail #1")"},
        {R"("Draft": it's)", R"("\"Draft\": it's")"},
        {R"(it's: C:\new)", R"('it''s: C:\new')"},
        {"[a, b]", R"("[a, b]")"},
        {"| x", R"("| x")"},
        {"No", R"("No")"},
        {"1.10", R"("1.10")"},
        {"2026-12-01", R"("2026-12-01")"},
    };
    for (const auto &[value, written] : cases) {
        EXPECT_EQ(Frontmatter::line("key", value), QStringList("key: " + written));
        EXPECT_EQ(Frontmatter::read("---\nkey: " + written + "\n---\n")->text("key"), Frontmatter::oneLine(value));
    }
}

TEST(Frontmatter, ChangesOneSettingAndLeavesTheRest)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("AGENT.md");
    const auto after = [&](const QString &text, const std::function<void()> &change) {
        Files::write(file, text.toUtf8());
        change();
        return Files::existingText(file);
    };
    const QString record = "---\n# mine\nname: A\nprojects:\n  - a\n\n  - b\nrole: x\n---\n\n\nBody ";
    EXPECT_EQ(after(record, [&] { Frontmatter::set("name", {"name: B"}, file); }), QString(record).replace("name: A", "name: B"));
    EXPECT_EQ(after(record, [&] { Frontmatter::set("projects", {}, file); }), QString(record).remove("projects:\n  - a\n"));
    EXPECT_EQ(after("---\nprojects:\n- a\n- b: c\nrole: x\n---", [&] { Frontmatter::set("projects", {"projects: d"}, file); }),
        "---\nprojects: d\nrole: x\n---");
    EXPECT_EQ(after(record,
                  [&] {
                      Frontmatter::set("new", {"new:", "  - 1"}, file);
                  }),
        QString(record).replace("role: x\n", "role: x\nnew:\n  - 1\n"));
    EXPECT_EQ(after("---\r\nname: A\r\n---", [&] { Frontmatter::set("name", {"name: B"}, file); }), "---\nname: B\n---");
    EXPECT_EQ(after("---\n---\nOld", [&] { Frontmatter::setBody("\n  Hello \n", file); }), "---\n---\n\nHello\n");
    EXPECT_EQ(after("---\n---\nOld", [&] { Frontmatter::setBody("", file); }), "---\n---\n");
    EXPECT_EQ(after("---\n---",
                  [&] {
                      Frontmatter::change({{"role", "a\r\n chief: true\u2028---"}, {"name", std::optional<QString>()}}, "Hi", file);
                  }),
        "---\nrole: \"a chief: true ---\"\n---\n\nHi\n");
    EXPECT_THROW(Frontmatter::change({{"name", " \n"}}, {}, file), Failure);
    EXPECT_THROW(Frontmatter::set("name", {}, folder.filePath("missing.md")), Failure);
    Files::write(file, "No block");
    EXPECT_THROW(Frontmatter::setBody("x", file), Failure);
    EXPECT_EQ(Files::read(file), "No block");
}
