#include "Chat/Transcript/ChatTranscript.h"
#include "Platform/Files.h"
#include "Shared/Workspaces/WorkspaceChanges.h"
#include "Wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <random>

TEST(ChatTranscript, IsWhatAReadingFromTheBeginningGives)
{
    std::mt19937 chance(1);
    const auto one = [&](const QStringList &texts) { return texts[chance() % texts.size()]; };
    const auto event = [&]() -> AgentEvent {
        switch (chance() % 5) {
        case 0:
            return {AgentEvent::Text{"word "}};
        case 1:
            return {AgentEvent::Thinking{one({" ", "thought "})}};
        case 2:
            return {AgentEvent::ToolCall{one({"Read", "Thread"}), one({"", "a"})}};
        case 3:
            return {AgentEvent::ToolResult{one({"Read", "Thread"}), one({"", "a"}), "Done", true}};
        default:
            return {AgentEvent::Notice{"notice"}};
        }
    };
    for (int round = 0; round < 200; ++round) {
        LiveItems items;
        ChatTranscript kept;
        kept.follow(items);
        bool isRunning = false;
        for (int step = 0; step < 40; ++step) {
            switch (chance() % 12) {
            case 0:
                items.add({.kind = LiveItem::Prompt, .text = "prompt"});
                break;
            case 1:
                kept.setRunning(isRunning = !isRunning);
                break;
            case 2:
                items.stopTools(0);
                break;
            case 3: { // it went on in another window
                QList<LiveItem> others = items.rows().mid(chance() % 3);
                others.append({.kind = LiveItem::Reply, .text = "other"});
                items.replaceFirst(items.rows().size(), others);
                break;
            }
            case 4:
                items.show(AgentEvent::ofDrone(1, event()), {}, {}, isRunning);
                break;
            default:
                items.show(event(), {}, one({"", "", "ada", "rex"}), isRunning);
            }
            ChatTranscript read;
            read.setRunning(isRunning);
            read.follow(items);
            QList<LiveItem> entries = kept.entries();
            if (!entries.isEmpty() && !read.entries().isEmpty() && entries.last().id == read.entries().last().id)
                entries.last().text = read.entries().last().text; // which is still to be drawn when it grows
            ASSERT_EQ(entries, read.entries());
            if (step < 39)
                continue;
            ASSERT_TRUE(eventually([&] { return kept.entries() == read.entries(); }));
            ASSERT_EQ(kept.lines().rows(), read.lines().rows());
        }
    }
}

TEST(ChatTranscript, TellsOnceWhenAnAgentHasArrangedTheWorkspace)
{
    int told = 0;
    QObject context;
    QObject::connect(&WorkspaceChanges::shared(), &WorkspaceChanges::arranged, &context, [&] { ++told; });
    LiveItems items;
    ChatTranscript transcript;
    transcript.follow(items);
    const auto ends = [&](const QString &tool, bool succeeded, const QString &input = "a") {
        const auto show = [&](const AgentEvent &event) { items.show(AgentEvent::ofAgent("pellar", event), {}, {}, true); }; // who was asked
        show({AgentEvent::ToolCall{tool, input}});
        show({AgentEvent::ToolResult{tool, input, "Done", succeeded}});
        return told;
    };
    EXPECT_EQ(ends("Organize", false), 0);
    EXPECT_EQ(ends("Read", true), 0);
    EXPECT_EQ(ends("Organize", true), 1);
    EXPECT_EQ(ends("Agent", true), 2);
    EXPECT_EQ(ends("Edit", true, "~/workspace/agents/ada/AGENT.md"), 3);
    EXPECT_EQ(ends("Assign", true), 4);
    transcript.follow(items);
    EXPECT_EQ(told, 4);
}

TEST(ChatTranscript, TellsOfMadeFilesThatNoLineShows)
{
    const QTemporaryDir folder;
    LiveItems items;
    ChatTranscript transcript;
    transcript.setFolder(folder.path());
    transcript.follow(items);
    int told = 0;
    QObject::connect(&transcript, &ChatTranscript::madeChanged, &transcript, [&] { ++told; });
    for (const QString name : {"style.css", "site.js"}) {
        Files::write(folder.filePath(name), "a");
        items.show({AgentEvent::ToolCall{"Write", name}}, {}, {}, true);
        items.show({AgentEvent::ToolResult{"Write", name, "Created", true}}, {}, {}, true);
        EXPECT_TRUE(eventually([&] { return told > 0; })) << qPrintable(name);
        told = 0;
    }
}
