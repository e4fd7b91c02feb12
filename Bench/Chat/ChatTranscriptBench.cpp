/*
 * Measures the work of ChatTranscript without a window: streamed pieces, tool calls and the
 * opening of a chat, each with a short and a long history. LiveItems holds the entries and the
 * transcript follows it, so a benchmark only changes the items and the time includes what the
 * transcript does in answer. The Pairs set the long history against the short one, since the cost
 * of a new piece should hardly depend on what was said before.
 */
#include "Chat/Transcript/ChatTranscript.h"
#include "Pairs.h"

#include <QTemporaryDir>
#include <QTest>
#include <benchmark/benchmark.h>

// A chat in which so many entries were said.
static QList<LiveItem> said(qint64 count)
{
    // Prompts and replies take turns, beginning with a prompt. Each text has 8 times 47
    // characters, 376 in all, so that only the count differs between runs.
    QList<LiveItem> items;
    for (qint64 at = 0; at < count; ++at)
        items.append({.kind = at % 2 == 0 ? LiveItem::Prompt : LiveItem::Reply,
            .text = QString("A line of a chat that has gone on for a while. ").repeated(8)});
    return items;
}

// The same chat, whose agent answers once more.
struct RunningChat {
    // The history is there before the transcript follows, so it is taken over at once as in a chat
    // that is opened. The new prompt comes last and begins the turn that the benchmarks add to.
    explicit RunningChat(qint64 count)
    {
        items.replaceFirst(0, said(count));
        transcript.follow(items);
        transcript.setRunning(true);
        items.add({.kind = LiveItem::Prompt, .text = "Go on"});
    }

    // Must stand before the transcript: members are destroyed in reverse order, so the items
    // outlive what follows them.
    LiveItems items;
    ChatTranscript transcript;
};

// Many pieces, so that it takes long enough to be measured, in answers of a usual length.
static void stream(benchmark::State &state, LiveItems &items)
{
    // A new prompt after every 2,000 pieces ends an answer at 10,000 characters. Without it,
    // 50,000 pieces would make one answer of 250,000, and its length would outweigh that of the
    // history.
    for (int count = 1; auto _ : state) {
        items.show({AgentEvent::Text{"word "}}, {}, {}, true);
        if (count++ % 2000 == 0)
            items.add({.kind = LiveItem::Prompt, .text = "Go on"});
    }
}

static void aStreamedPiece(benchmark::State &state)
{
    RunningChat chat(state.range(0));
    stream(state, chat.items);
}
BENCHMARK(aStreamedPiece)->Arg(10)->Arg(5000)->Iterations(50000)->Unit(benchmark::kMicrosecond);
static const Pair piece("A streamed piece in a chat of 5,000 entries, to one of 10", "aStreamedPiece/5000", "aStreamedPiece/10", 1.1);

// In a chat that made so many files before.
static void aStreamedPieceAfterFiles(benchmark::State &state)
{
    const QTemporaryDir folder;
    QList<LiveItem> before;
    for (qint64 number = 0; number < 300; ++number) {
        // With 0 no entry is a made file, with 300 each one is. Both runs have the same 300 calls
        // and 30 prompts, so they differ in the files and not in the number of entries.
        const bool isMade = number < state.range();
        const QString file = folder.filePath(QString::number(number) + ".png");
        (void)QFile(file).open(QIODevice::WriteOnly);
        if (number % 10 == 0)
            before.append({.kind = LiveItem::Prompt, .text = "Some pictures, please."});
        before.append({.kind = LiveItem::Tool,
            .text = isMade ? "Image" : "Fetch",
            .input = "x",
            .summary = isMade ? file : "A page",
            .succeeded = true});
    }
    LiveItems items;
    ChatTranscript transcript;
    items.replaceFirst(0, before);
    transcript.follow(items);
    QTest::qWait(500); // the files are looked at a moment later
    transcript.setRunning(true);
    items.add({.kind = LiveItem::Prompt, .text = "Go on"});
    stream(state, items);
}
BENCHMARK(aStreamedPieceAfterFiles)->Arg(0)->Arg(300)->Iterations(50000)->Unit(benchmark::kMicrosecond);
static const Pair pieceAfterFiles("A streamed piece after 300 files were made, to where there are none", "aStreamedPieceAfterFiles/300",
    "aStreamedPieceAfterFiles/0", 1.1);

static void openingAChat(benchmark::State &state)
{
    // Made once outside the loop, so that the time is that of filling and following, not of
    // putting the texts together.
    const QList<LiveItem> before = said(state.range(0));
    for (auto _ : state) {
        LiveItems items;
        ChatTranscript transcript;
        items.replaceFirst(0, before);
        transcript.follow(items);
    }
}
BENCHMARK(openingAChat)->Arg(100)->Arg(5000)->Unit(benchmark::kMillisecond);

// A call that begins and ends: the lines of the last turn are made anew.
static void aToolCall(benchmark::State &state)
{
    RunningChat chat(state.range(0));
    for (auto _ : state) {
        chat.items.show({AgentEvent::ToolCall{"Read", "a.txt"}}, {}, {}, true);
        chat.items.show({AgentEvent::ToolResult{"Read", "a.txt", "3 lines", true, "words"}}, {}, {}, true);
    }
}
// No prompt comes between the calls, so they gather in one turn whose lines are made anew each
// time. The fixed 100 gives both chats the same growth.
BENCHMARK(aToolCall)->Arg(10)->Arg(5000)->Iterations(100)->Unit(benchmark::kMicrosecond);
static const Pair toolCall("A tool call in a chat of 5,000 entries, to one of 10", "aToolCall/5000", "aToolCall/10", 1.1);
