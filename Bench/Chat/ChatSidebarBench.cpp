/*
 * Measures whether the list of a chat's files slows down the streaming of a reply. A real
 * Conversation is opened in a temporary workspace and its items are filled by hand; MadeInChat
 * then finds the files among them, and the QML page shows what it found. Both runs share these
 * preparations and part only before the loop, where one shows the page and the other takes the
 * chat away from the list.
 */
#include "Chat/Panels/MadeInChat.h"
#include "Pairs.h"
#include "Providers/Local.h"
#include "Sessions/Saved/SavedSession.h"
#include "Themes/Surroundings.h"

#include <QFile>
#include <QQuickView>
#include <QTemporaryDir>
#include <QTest>
#include <benchmark/benchmark.h>

// A streamed piece in a chat that made 300 files, without and with the page beside it that lists them.
static void aStreamedPieceBesideFiles(benchmark::State &state)
{
    const QTemporaryDir folder;
    const Workspace workspace{.handle = "office", .folder = folder.path()};
    const auto chat = Workspaces::within(workspace, [] {
        const QDateTime now = QDateTime::currentDateTimeUtc();
        const SessionInfo info{.id = "files", .providerName = "local", .model = Local::placeholder().id, .created = now, .updated = now};
        SessionStore().save({.info = info});
        return std::make_unique<Conversation>(SavedChat{.info = info});
    });
    if (!QTest::qWaitFor([&] { return chat->live() && !chat->isBusy(); }, 20000))
        qFatal("the chat doesn't open");
    auto &items = const_cast<LiveItems &>(chat->live()->items()); // it is as if a turn ran
    QList<LiveItem> before;
    // The files are really created, though empty, and each has an entry that names its path as
    // input and in its summary.
    for (int number = 0; number < 300; ++number) {
        const QString file = folder.filePath(QString::number(number) + ".txt");
        (void)QFile(file).open(QIODevice::WriteOnly);
        before.append({.kind = LiveItem::Tool, .text = "Write", .input = file, .summary = "Created " + file, .succeeded = true});
    }
    items.replaceFirst(0, before);

    // Declared before the view, so that it is destroyed after the page that holds a pointer to it.
    MadeInChat made;
    made.setChat(chat.get());
    if (!QTest::qWaitFor([&] { return made.count() == 300; }, 20000))
        qFatal("it made %d files", made.count());
    ViewEngine engine;
    QQuickView view(&engine, nullptr);
    if (state.range()) {
        view.setInitialProperties({{"made", QVariant::fromValue(&made)}});
        view.setSource(QUrl("qrc:/Pellar/Chat/ChatSidebar.qml"));
        view.resize(270, 700);
        view.show();
        QTest::qWait(3000); // until the pictures are there
    } else {
        made.setChat(nullptr);
    }
    // The prompt ends the prepared entries, so the streamed words belong to an answer after it.
    items.add({.kind = LiveItem::Prompt, .text = "Go on"});
    for (auto _ : state) {
        items.show({AgentEvent::Text{"word "}}, {}, {}, true);
        // What the piece leaves in the event queue is worked off here, so that it counts in the
        // time of that piece.
        QCoreApplication::processEvents();
    }
    chat->close();
}
// The answer grows with each piece, to 100,000 characters after 20,000 times "word ". A fixed
// number of iterations lets both runs grow alike.
BENCHMARK(aStreamedPieceBesideFiles)->Arg(0)->Arg(1)->Iterations(20000)->Unit(benchmark::kMicrosecond);
static const Pair pieceBesideFiles(
    "A streamed piece beside the list of 300 files, to one without", "aStreamedPieceBesideFiles/1", "aStreamedPieceBesideFiles/0", 1.1);
