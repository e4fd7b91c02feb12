#include "Platform/Json.h"
#include "Tools/Hooks.h"

#include "Assembly/AllTools.h"
#include "Platform/Files.h"
#include "Tools/PlayedConversations.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

class HooksFile : public testing::Test {
protected:
    HookCatalog load(const QByteArray &text)
    {
        Files::write(file, text);
        return Hooks::load(file);
    }
    const QTemporaryDir folder;
    const QString file = folder.filePath("hooks.json");
};

TEST_F(HooksFile, IsReadEntryByEntry)
{
    EXPECT_TRUE(Hooks::load(file).problems.isEmpty());
    EXPECT_EQ(load("{\"hooks\": [1]}").problems.size(), 1);
    const HookCatalog catalog = load(R"({"hooks": [
        {"on": "turn.end", "wake": "@@rex", "message": "Hi", "project": "Site", "agent": "@ada"},
        {"on": "turn.ends", "run": "ls"},
        {"on": "prompt", "tool": "Terminal", "run": "ls"},
        {"on": "prompt", "run": "ls", "wake": "rex"},
        {"on": "prompt", "run": 1},
        {"on": "prompt", "wake": "rex"},
        {"on": "turn.end", "skill": "a"},
        {"on": "prompt", "run": "ls", "agent": "@Ada"},
        {"on": "prompt", "run": "ls", "off": true}]})");
    ASSERT_EQ(catalog.hooks.size(), 2);
    EXPECT_EQ(catalog.hooks[0].summary(), "turn.end, project site, @ada → wake @rex");
    EXPECT_EQ(catalog.hooks[1].number, 9);
    EXPECT_EQ(catalog.problems.size(), 7);
    EXPECT_EQ(catalog.problems[2], "Hook 4: needs exactly one action: \"run\", \"skill\", or \"wake\" (with \"message\").");
}

TEST_F(HooksFile, GuardNothingThatNoToolIsNamed)
{
    Tools::handOver(allTools());
    const std::pair<const char *, const char *> tools[] = {{"Terminal", "Terminal"}, {"Terminal(rm *)", "Terminal(rm *)"},
        {"Terminal(rm:*)", "Terminal(rm *)"}, {"Server(a)", "Server(a)"}, {"Write", "Write"}, {"Bash(rm *)", ""}, {"terminal", ""},
        {"Terminal(rm *", ""}, {"", ""}};
    for (const auto &[written, meant] : tools) {
        const HookCatalog catalog = load(QByteArray(R"({"hooks": [{"on": "tool.before", "run": "exit 2", "tool": ")") + written + "\"}]}");
        EXPECT_EQ(catalog.problems.isEmpty() ? catalog.hooks[0].tool.value_or("") : "", meant) << written;
    }
}

TEST_F(HooksFile, KeepsWhatItDoesNotKnow)
{
    load(R"({"mine": 1, "hooks": [{"on": "prompt", "run": "a", "note": "x"}, {"on": "prompt", "run": "b"}]})");
    Hooks::turn(1, true, file);
    Hooks::remove(2, file);
    EXPECT_EQ(JsonText::read(*Files::read(file)),
        JsonText::read(R"({"hooks": [{"note": "x", "off": true, "on": "prompt", "run": "a"}], "mine": 1})"));
    EXPECT_THROW(Hooks::remove(2, file), Failure);
}

TEST(Hooks, MatchToolsByLabelOrRule)
{
    PermissionRequest request{
        .tool = "Edit", .subject = "/w/a.txt", .actions = {{{"/w/a.txt"}}}, .matching = PermissionRequest::Matching::Path};
    const HookCall call{"Write", request, "a.txt"};
    for (const QString tool : {"Write", "Edit", "Write(*)", "Edit(/w/*)"})
        EXPECT_TRUE(Hooks::matches(tool, call)) << qPrintable(tool);
    for (const QString tool : {"Wri", "Edit(/v/*)", "Write(a.txt"})
        EXPECT_FALSE(Hooks::matches(tool, call)) << qPrintable(tool);
}

TEST(Hooks, ReportWhatCameOfThem)
{
    const QTemporaryDir folder;
    QStringList lines;
    ToolContext context;
    context.folder = folder.path();
    context.conversations = std::make_shared<PlayedConversations>();
    context.report = [&](const AgentEvent &event) {
        if (const auto *result = std::get_if<AgentEvent::ToolResult>(&event.what))
            lines.append((result->succeeded ? "+" : "-") + result->summary);
    };
    const auto fire = [&](HookEvent::Kind kind, const QMap<QString, QString> &values, const decltype(Hook::action) &action) {
        context.hooks = {{.event = nameOf(kind), .agent = {}, .tool = {}, .action = action}};
        return Hooks::fire(kind, values, context);
    };
    using Kind = HookEvent::Kind;
    EXPECT_EQ(fire(Kind::ToolBefore, {}, Hook::Run{"echo ' no'; echo why; exit 2"}).stop, "no\nwhy");
    EXPECT_FALSE(fire(Kind::ToolAfter, {}, Hook::Run{"exit 2"}).stop);
    fire(Kind::ToolAfter, {}, Hook::Run{"kill $$"});
    // One value may be longer than the system lets a program have.
    fire(Kind::TurnEnd, {{"reply", QString(100000, QChar(0xE9)) + QChar(0)}}, Hook::Run{"echo ${#HARNESS_REPLY}"});
    fire(Kind::TurnEnd, {{"reply", "{session} {x}"}, {"session", "1"}}, Hook::Wake{"rex", "{reply} {session} {none}"});
    EXPECT_EQ(lines.first(4), (QStringList{"+Stopped the call: no", "-Exit 2", "-Exit by a signal", lines[3]}));
    EXPECT_TRUE(lines[3].startsWith('+')) << qPrintable(lines[3]);
    EXPECT_EQ(lines[4], "+Replied: rex: {session} {x} 1 {none}");
}
