/*
 * Measures how long the tray's panel takes from the call that opens it until a frame is on the
 * screen. Every iteration opens an empty window, then the panel in a small workspace and in a
 * large one, and the seconds gather in three lists. Their medians become counters, and the pairs
 * at the end look these up by name. So the limits rest on the counters, not on the time of the
 * loop, which also holds waits and changes of workspace.
 */
#include "MenuBar/PanelWindow.h"
#include "Pairs.h"
#include "Platform/DataFolder.h"
#include "Providers/Local.h"
#include "Records/Agent.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Saved/SessionStore.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QQuickItem>
#include <QTest>
#include <benchmark/benchmark.h>

// Fills a new workspace with agents, told apart by handle only, and with chats ten minutes apart:
// chat 6 was last updated 3,600 seconds ago.
static Workspace workspace(const QString &handle, int agents, int chats)
{
    const Workspace workspace = Workspaces::create(handle, handle, "", "", DataFolder::path());
    Workspaces::within(workspace, [&] {
        const QDateTime now = QDateTime::currentDateTimeUtc();
        for (int number = 0; number < agents; ++number)
            Agents::create({.name = "Ada", .handle = "ada-" + QString::number(number), .brain = Local::placeholder()}, Agents::folder());
        for (int number = 0; number < chats; ++number)
            SessionStore().save({.info = {.id = QString::number(number),
                                     .title = "Menu",
                                     .providerName = "local",
                                     .created = now,
                                     .updated = now.addSecs(-600 * number)}});
    });
    return workspace;
}

static double secondsToPicture(QQuickWindow &window, const std::function<void()> &show, int wait = 0)
{
    bool isDrawn = false;
    // Lives on this thread, so a swap signalled by a render thread is delivered here by the event
    // loop, and the plain bool needs no lock. Declared after isDrawn, it goes first and takes the
    // connection with it.
    const QObject listener;
    QObject::connect(&window, &QQuickWindow::frameSwapped, &listener, [&] { isDrawn = true; });
    QElapsedTimer timer;
    timer.start();
    show();
    // Sleeps until events come instead of spinning. Only a swapped frame ends the loop, so show
    // has to bring the window to the screen.
    while (!isDrawn)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // Taken before the waits below, which therefore don't count.
    const double seconds = timer.nsecsElapsed() / 1e9;
    QTest::qWait(wait);
    window.hide();
    // Lets the hiding be dealt with, so that the next opening starts from a hidden window.
    QTest::qWait(20);
    return seconds;
}

// Sorts a copy of its own. Of an even number it takes the upper middle one: 8 iterations with 3
// figures each make 24, and index 12 is the thirteenth. The list may not be empty.
static double median(QList<double> values)
{
    std::ranges::sort(values);
    return values[values.size() / 2];
}

// The tabs whose content grows with the workspace, from the second time on: beside an empty window of its size, and in a large workspace
// beside one that just fills the panel.
static void panelOpens(benchmark::State &state)
{
    static const Workspace small = workspace("small", 24, 12), large = workspace("large", 200, 2000);
    static PanelWindow &panel = *new PanelWindow; // may not outlive the application object
    QQuickWindow empty;
    // The same size and flags as the panel, so that the two differ in their content.
    empty.resize(panel.size());
    empty.setFlags(panel.flags());
    panel.rootObject()->setProperty("section", int(state.range()));
    const auto open = [] { panel.open(QRect(600, 0, 20, 20)); };
    const auto openEmpty = [&] {
        empty.show();
        empty.raise();
        empty.requestActivate();
    };
    // The first opening is done but not kept, as it may include work that later ones are spared.
    // The three after it count.
    const auto measure = [](QList<double> &all, const std::function<double()> &seconds) {
        seconds();
        for (int time = 0; time < 3; ++time)
            all.append(seconds());
    };
    const auto measureIn = [&](QList<double> &all, const Workspace &workspace) {
        Workspaces::open(workspace, false, DataFolder::path());
        emit WorkspaceChanges::shared().entered();
        measure(all, [&] { return secondsToPicture(panel, open, 120); }); // meanwhile comes what is read anew
    };
    QList<double> inEmpty, inSmall, inLarge;
    for (auto _ : state) {
        measure(inEmpty, [&] { return secondsToPicture(empty, openEmpty); });
        measureIn(inSmall, small);
        measureIn(inLarge, large);
    }
    // With medians of 20 ms for the empty window, 30 ms for the small workspace and 33 ms for the
    // large one, the counters are 30, 1.5 and 1.1.
    state.counters["milliseconds"] = 1000 * median(inSmall);
    state.counters["timesAnEmptyWindow"] = median(inSmall) / median(inEmpty);
    state.counters["timesASmallWorkspace"] = median(inLarge) / median(inSmall);
}
BENCHMARK(panelOpens)->ArgName("tab")->Arg(0)->Arg(1)->Arg(3)->Iterations(8)->Unit(benchmark::kMillisecond);
static const QList<Pair> opening = [] {
    QList<Pair> pairs;
    for (const char *tab : {"0", "1", "3"}) {
        const QString name = QString("panelOpens/tab:") + tab, what = QString("Tab %1 of the tray's panel, to ").arg(tab);
        // The counters are ratios already, so each is a figure by itself with no second one to
        // divide by. A name comes out as "panelOpens/tab:0.timesAnEmptyWindow".
        pairs << Pair(what + "an empty window", name + ".timesAnEmptyWindow", 1.5)
              << Pair(what + "it in a small workspace", name + ".timesASmallWorkspace", 1.1);
    }
    return pairs;
}();
