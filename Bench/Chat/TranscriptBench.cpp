/*
 * Measures the chat's view up to the finished picture: opening, streaming, a long answer and
 * finding. BenchedChat joins a ChatLines, an engine and a window, and its open() must come before
 * picture() or any use of the view. Most benchmarks change the lines or a property of the page and
 * then grab the window; longAnswer instead lets a transcript feed the lines and the window draw by
 * itself, and counts processor time.
 */
#include "Chat/SampleChat.h"
#include "Chat/Transcript/ChatTranscript.h"
#include "Pairs.h"
#include "Themes/Surroundings.h"

#include <QQuickItem>
#include <QQuickView>
#include <QTest>
#include <benchmark/benchmark.h>

// Odd numbers ask and even ones answer. The length of an answer follows from its number, so each
// run gets the same mixture: 74 characters at 2, 200 at 5,000, and none at a multiple of 1,200.
static LiveItem entry(int id)
{
    if (id % 2 == 1)
        return {.id = id, .kind = LiveItem::Prompt, .text = "And what about number " + QString::number(id) + "?"};
    return {.id = id, .kind = LiveItem::Reply, .text = QString::fromUtf8(SampleChat::report).left(id * 37 % 1200)};
}

// A chat with so many entries, and its view.
struct BenchedChat {
    // Shows lines that belong to someone else, who must keep them for as long as this lives. The
    // other constructor fills its own and shows those.
    explicit BenchedChat(ChatLines &lines) : shown(lines) { }
    explicit BenchedChat(int count) : shown(lines)
    {
        QList<ChatLine> all;
        for (int id = 1; id <= count; ++id)
            all.append(ChatLine(entry(id)));
        lines.show(all);
    }
    void open()
    {
        // The old window goes before the new one is made, while the engine stays and serves both.
        view.reset();
        view = std::make_unique<QQuickView>(&engine, nullptr);
        view->setResizeMode(QQuickView::SizeRootObjectToView);
        view->setInitialProperties({{"lines", QVariant::fromValue(&shown)}, {"isBusy", true}});
        view->setSource(QUrl("qrc:/Pellar/Chat/ChatEntries.qml"));
        view->resize(800, 900);
        view->show();
        (void)QTest::qWaitForWindowExposed(view.get());
        picture();
    }
    void picture()
    {
        QCoreApplication::processEvents(); // the view follows its end
        // Grabbing draws the window and hands back the image, so the picture is complete when this
        // returns.
        benchmark::DoNotOptimize(view->grabWindow());
    }

    ChatLines lines;
    ChatLines &shown;
    ViewEngine engine;
    // Stands last, so that the window is destroyed before the engine and the lines that it uses.
    std::unique_ptr<QQuickView> view;
};

// Until its first picture.
static void openChat(benchmark::State &state)
{
    BenchedChat chat(state.range());
    // Opened once beforehand, so that what the engine loads for the first window doesn't count.
    chat.open();
    for (auto _ : state)
        chat.open();
}
BENCHMARK(openChat)->Arg(100)->Arg(5000)->Unit(benchmark::kMillisecond);
static const Pair opening("Opening a chat of 5,000 entries, to one of 100", "openChat/5000", "openChat/100", 2);

// One more word of a reply, until it is on screen.
static void streamPiece(benchmark::State &state)
{
    BenchedChat chat(state.range());
    chat.open();
    const QStringList words = QString::fromUtf8(SampleChat::report).split(' ');
    int piece = 0;
    for (auto _ : state) {
        // Runs from 1 to the number of words and then begins again at 1, so the reply never
        // becomes empty.
        piece = piece % words.size() + 1;
        // The last entry stands at one less than its number: in a chat of 10, number 10 is at 9.
        // Both counts are even, so it was a reply before.
        chat.lines.change(state.range() - 1,
            ChatLine(LiveItem{.id = int(state.range()), .kind = LiveItem::Reply, .text = words.mid(0, piece).join(' ')}));
        chat.picture();
    }
}
BENCHMARK(streamPiece)->Arg(10)->Arg(5000)->Unit(benchmark::kMillisecond);
static const Pair wordOnScreen(
    "A streamed word on screen in a chat of 5,000 entries, to one of 10", "streamPiece/5000", "streamPiece/10", 1.1);

// An answer of 60 KB, drawn at once or as it comes in 80 pieces a second: what it costs the thread that draws.
static void longAnswer(benchmark::State &state)
{
    const QString answer = QString::fromUtf8(SampleChat::report).repeated(100).left(60'000);
    const qsizetype pieces = state.range();
    // The processor time of this thread alone, so the waits between the pieces cost nothing in
    // themselves.
    const auto spent = [] {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) + time.tv_nsec / 1e9;
    };
    for (auto _ : state) {
        LiveItems items;
        ChatTranscript transcript;
        transcript.follow(items);
        transcript.setRunning(true);
        items.add({.kind = LiveItem::Prompt, .text = "Tell me all"});
        BenchedChat chat(transcript.lines());
        chat.open();
        const double before = spent();
        for (qsizetype piece = 0; piece < pieces; ++piece) {
            // With 400 pieces each has 150 characters, with 1 it is the whole answer. The count
            // should divide the length, or rounding leaves characters out between pieces.
            items.show({AgentEvent::Text{answer.mid(piece * answer.size() / pieces, answer.size() / pieces)}}, {}, {}, true);
            if (pieces > 1)
                QTest::qWait(12);
        }
        // Work that is put off until after the last piece still falls into the measured time.
        QTest::qWait(200);
        state.SetIterationTime(spent() - before);
    }
}
BENCHMARK(longAnswer)->Arg(1)->Arg(400)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
static const Pair answerInPieces(
    "An answer of 60 KB that comes in 80 pieces a second, to one drawn at once", "longAnswer/400", "longAnswer/1", 3);

// A letter typed into the find field, until its hits are marked on screen.
static void findLetter(benchmark::State &state)
{
    BenchedChat chat(5000);
    chat.open();
    chat.view->rootObject()->setProperty("isFinding", true);
    QTest::qWait(200); // for as long as nobody types faster
    // Each text differs from the one before, also where the list begins again, so each iteration
    // is a new search.
    const QStringList typed{"e", "t", "th", "the"};
    int letter = 0;
    for (auto _ : state) {
        chat.view->rootObject()->setProperty("finding", typed[letter++ % typed.size()]);
        chat.picture();
    }
}
BENCHMARK(findLetter)->Unit(benchmark::kMillisecond);
// Only one benchmark is named here, so 16 is a bound in its own unit, milliseconds, and no ratio.
static const Pair finding("Milliseconds for a letter in the find field (a picture has 16)", "findLetter", 16);
