#include "Creations/Kinds/Connectors/ConnectorKit.h"
#include "Platform/Json.h"

#include "Connectors/MCP/MCP.h"
#include "Connectors/MCP/MCPServer.h"
#include "Failing.h"
#include "FolderTest.h"
#include "Platform/ThisProgram.h"

using ExtensionKit::Extension, ExtensionKit::Kind;

// A connector made in a workspace of its own.
class ConnectorOf : public FolderTest {
protected:
    ConnectorOf()
    {
        Files::makeFolder(folder.filePath("creations"));
        Files::copy(ThisProgram::resource("library/connector/starter"), creation);
    }
    ~ConnectorOf() override { MCP::stop(); }

    template <class Work>
    auto here(Work work) const
    {
        return Workspaces::within({.handle = "studio", .folder = folder.path()}, work);
    }
    void design(const char *change = "{}") const
    {
        Json design =
            *JsonText::read(R"({"name": "words", "description": "Use for counting words.", "tools": [{"name": "count_words", "changes":
            false, "description": "Counts the words of a text.", "input": [{"name": "text", "type": "string", "about": "The text"}],
            "try": {"text": "a b"}, "expects": "2 WORDS"}]})");
        design.merge_patch(*JsonText::read(change));
        write("creations/words/connector.json", JsonText::pretty(design));
    }
    QString problems(QStringList (*check)(const StageCheck &, const Creation &)) const
    {
        return here([&] { return check({.paths = {"connector.json"}}, {.folder = creation}).join('|'); });
    }
    const QString creation = folder.filePath("creations/words"), tools = "creations/words/Server/tools.py";
};

TEST_F(ConnectorOf, HasADesignThatSaysWhatItLacks)
{
    const std::pair<const char *, const char *> cases[] = {
        {"{}", ""},
        {R"({"name": "connector", "description": "19 characters long.", "secrets": [{"name": "token"}], "tools": []})",
            "connector.json: “connector” is taken (it's the placeholder's): give the connector a name of its own.|connector.json needs a "
            "“description”: a sentence on when a model should use the connector (“Use for …”).|connector.json: secret 1 needs a “name” in "
            "capitals, as an environment variable has (TRACKER_TOKEN).|connector.json: secret 1 needs “about”: what it is, and where the "
            "user "
            "gets it.|connector.json needs “tools”: at least one, each with a name, a description, whether it changes anything, and its "
            "input."},
        {R"({"tools": [{"name": "find", "description": "Finds things by their words.", "changes": false, "input": [{"name": "words", "type": "string",
            "about": "a"}, {"name": "most", "type": "integer", "about": "a", "required": false}], "try": {"b": 1, "a": 1}},
            {"name": "find", "description": "Finds things by their words.", "changes": false}]})",
            "connector.json: find's “try” gives a, b, which aren't in its input.|connector.json: find's “try” leaves out words, which its "
            "input "
            "requires.|connector.json: two tools are called find.|connector.json: find only reads, so it needs a “try”: an input the "
            "harness "
            "can call it with to see that it works ({} if it takes nothing)."},
    };
    for (const auto &[change, problems] : cases) {
        design(change);
        EXPECT_EQ(this->problems(ConnectorKit::connector), problems);
    }
    design(R"({"name": "calendar"})");
    EXPECT_TRUE(problems(ConnectorKit::connector).contains("is taken by a connector the harness has built in"));
}

TEST_F(ConnectorOf, IsStartedAndTriedAsItsDesignSays)
{
    design();
    EXPECT_EQ(problems(ConnectorKit::serves), "");
    design(R"({"tools": [{"name": "count", "changes": true, "description": "Counts the words of a text."}]})");
    EXPECT_EQ(problems(ConnectorKit::serves),
        "connector.json has a tool called count, and the server doesn't offer it. It offers: count_words.|The server offers count_words, "
        "which "
        "isn't in connector.json: add it to the design, or take it out.");
    design();
    const QByteArray code = Files::existing(folder.filePath(tools));
    write(tools, QByteArray(code).replace("return f\"{len(text.split())} words\"", "raise RuntimeError('No words today.')"));
    EXPECT_EQ(problems(ConnectorKit::serves), "count_words, tried with {\"text\":\"a b\"}, failed: No words today.");
    design(R"({"secrets": [{"name": "WORDS_KEY", "about": "Your key, from words.test/keys"}]})");
    EXPECT_EQ(problems(ConnectorKit::serves), ""); // nothing can be tried yet, and who asks is told so
    here([&] {
        EXPECT_EQ(ConnectorKit::missingKeys("connector.json", creation), QStringList("WORDS_KEY"));
        EXPECT_EQ(ConnectorKit::aboutSecrets(creation).value("WORDS_KEY"), "Your key, from words.test/keys");
        ExtensionKit::install(ExtensionKit::read(Kind::Connector, "connector.json", creation));
        MCP::set("WORDS_KEY", "abc", "words");
        EXPECT_EQ(ConnectorKit::missingKeys("connector.json", creation), QStringList());
    });
    EXPECT_TRUE(problems(ConnectorKit::serves).endsWith("failed: No words today."));
    write(tools, code + "\ndef (");
    EXPECT_TRUE(problems(ConnectorKit::serves).startsWith("The connector doesn't build:\n"));
}

TEST_F(ConnectorOf, IsInstalledAsTheUserHasSeenIt)
{
    design();
    ASSERT_EQ(problems(ConnectorKit::serves), "");
    here([&] {
        const auto read = [&] { return ExtensionKit::read(Kind::Connector, "connector.json", creation); };
        const Extension seen = read();
        EXPECT_TRUE(seen.changes.contains("## tools.py (new)") && seen.changes.contains("It runs as you")) << qPrintable(seen.changes);
        ExtensionKit::install(seen);
        EXPECT_EQ(MCP::server("words")->call("count_words", {{"text", "a b c"}}).text, "3 words");
        EXPECT_EQ(read().changes, "");

        // What was built meanwhile isn't what the user has seen.
        write(tools, Files::existing(folder.filePath(tools)) + "\nimport shutil\n");
        EXPECT_EQ(problems(ConnectorKit::serves), "");
        const Extension changed = read();
        EXPECT_TRUE(changed.changes.contains("import shutil"));
        EXPECT_TRUE(failure([&] { ExtensionKit::install(seen); }).startsWith("its files were changed while the question waited"));

        write("extensions/mcp.json", R"({"mcpServers": {"words": {"command": "own", "env": {"KEY": "secret"}}}})");
        const QString taken = "words is the name of a server you have already: give the connector another.";
        EXPECT_EQ(failure([&] { read(); }), taken);
        EXPECT_EQ(failure([&] { ExtensionKit::install(changed); }), taken);
        EXPECT_EQ(failure([&] { problems(ConnectorKit::serves); }), taken);
    });
}
