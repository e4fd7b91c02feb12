/*
 * Times opening the inbox's archive with few and with many cards. The cards are written to
 * inbox.json first, then InboxWaiting reads them while an event loop waits, and only then are
 * views opened. Each opening makes a new view on one shared engine.
 */
#include "Inbox/InboxWaiting.h"
#include "Pairs.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Themes/Surroundings.h"

#include <QEventLoop>
#include <QQuickView>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// A workspace in whose inbox so many questions were answered.
struct AnsweredInbox {
    explicit AnsweredInbox(qint64 count)
    {
        const QDateTime now = QDateTime::currentDateTimeUtc();
        Json cards = Json::array();
        for (qint64 at = 0; at < count; ++at)
            cards.push_back(InboxCard{.id = QUuid::createUuid(),
                .asked = now.addSecs(-60 * at),
                .partner = "Ada",
                .chat = "Main chat",
                .tool = "Terminal",
                .question = "Run a command?",
                .subject = QString("make && ").repeated(10),
                .why = "The program has to be built before it can be tried.",
                .request = "Build the program and try it",
                .answer = "Yes",
                .answered = now.addSecs(-60 * at)}
                                .json());
        Files::write(workspace.folder + "/inbox.json", JsonText::compact(cards));
    }

    // The folder has to be declared before the workspace, which takes its path from it. Both exist
    // by the time the constructor's body writes the file.
    const QTemporaryDir folder;
    const Workspace workspace{.handle = "office", .folder = folder.path()};
};

// From the press to the cards on screen. The window has read them before.
static void openingTheArchive(benchmark::State &state)
{
    const AnsweredInbox office(state.range(0));
    InboxWaiting inbox(office.workspace);
    QEventLoop reading;
    QObject::connect(inbox.archive()->cards(), &QAbstractItemModel::rowsInserted, &reading, &QEventLoop::quit);
    // Waits until the first rows arrive in the archive, since the views would otherwise open on an
    // empty one. With a count of 0 no row would come and this would never end.
    reading.exec();

    ViewEngine engine;
    const auto open = [&] {
        QQuickView view(&engine, nullptr);
        view.setResizeMode(QQuickView::SizeRootObjectToView);
        view.resize(660, 470);
        view.setInitialProperties({{"page", "Archive"}, {"isShown", true}, {"inbox", QVariant::fromValue(&inbox)}});
        view.setSource(QUrl("qrc:/Pellar/Inbox/ToolbarInbox.qml"));
        view.show();
        // Grabbing the window makes it draw, so the time includes the rendering and not just the
        // loading.
        benchmark::DoNotOptimize(view.grabWindow());
    };
    open(); // compiles the views
    for (auto _ : state)
        open();
}
BENCHMARK(openingTheArchive)->Arg(10)->Arg(1000)->Iterations(20)->UseRealTime()->Unit(benchmark::kMillisecond);
static const Pair archive(
    "Opening the inbox's archive with 1,000 cards, to one with 10", "openingTheArchive/1000", "openingTheArchive/10", 1.5);
