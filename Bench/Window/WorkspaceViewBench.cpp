#include "Pairs.h"
#include "Platform/DataFolder.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Providers/Local.h"
#include "Screen.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Saved/SessionStore.h"
#include "Window/WorkspaceState.h"

#include <QElapsedTimer>
#include <QProcess>
#include <algorithm>
#include <benchmark/benchmark.h>

static Workspace made(const QString &handle)
{
    return Workspaces::create(handle, handle, "", "", DataFolder::path());
}

// With 100 agents, and 1,000 chats that rest. Its files are made once, and copied.
static Workspace full(const QString &handle)
{
    static const Workspace first = [] {
        const Workspace workspace = made("full");
        Workspaces::within(workspace, [] {
            for (int agent = 0; agent < 100; ++agent) {
                const QString handle = "agent-" + QString::number(agent);
                Agents::create({.name = handle, .handle = handle, .brain = Local::placeholder()}, Agents::folder());
            }
            const SessionStore store;
            SavedSession saved{.info = {.providerName = "local"}};
            for (int line = 0; line < 20; ++line)
                saved.history.append(Json{{"role", "user"}, {"text", QString(1000, 'x')}});
            for (int chat = 0; chat < 1000; ++chat) {
                saved.info.id = QString::number(chat);
                saved.info.agent = "agent-" + QString::number(chat % 100);
                saved.info.created = saved.info.updated = QDateTime::currentDateTimeUtc().addSecs(-7200 * (chat + 1));
                store.save(saved);
                QFile file(store.file(saved.info.id));
                if (!file.open(QIODevice::ReadWrite) || !file.setFileTime(saved.info.updated, QFileDevice::FileModificationTime))
                    qFatal("the age of a chat can't be set");
            }
        });
        return workspace;
    }();
    const QString folder = first.folder.section('/', 0, -2) + '/' + handle;
    if (QProcess::execute("cp", {"-a", first.folder, folder}) != 0)
        qFatal("a workspace can't be copied");
    return Workspaces::read(folder, handle);
}

// From the click on another workspace to the first picture with all that stands there, with much in it and with nothing.
static void entering(benchmark::State &state, SidebarArea::Value area)
{
    Screen screen("Window/WorkspaceView", {}, {1190, 740});
    auto *window = screen.window.rootObject()->findChild<WorkspaceState *>();
    window->set_area(area);
    const auto seconds = [&](const Workspace &workspace) {
        QTest::qWait(1000); // until everything rests
        bool isSeen = false;
        QElapsedTimer timer;
        timer.start();
        window->workspaces()->makeCurrent(workspace);
        while (!window->isRead() || (window->isHome() && !window->artifacts()->isRead()))
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        const auto seen = QObject::connect(&screen.window, &QQuickWindow::frameSwapped, &screen.window, [&] { isSeen = true; });
        screen.window.update();
        while (!isSeen)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        QObject::disconnect(seen);
        return timer.nsecsElapsed() / 1e9;
    };
    static int number = 0;
    QList<double> ratios;
    for (auto _ : state) {
        const QString name = QString::number(++number);
        const Workspace much = full("full-" + name), nothing = made("new-" + name); // each is entered for the first time
        const double plain = seconds(nothing), taken = seconds(much);
        state.SetIterationTime(taken);
        ratios.append(taken / plain);
    }
    std::ranges::sort(ratios);
    state.counters["timesANewOne"] = ratios[ratios.size() / 2];
}
BENCHMARK_CAPTURE(entering, home, SidebarArea::Home)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(entering, staff, SidebarArea::Personnel)->Iterations(5)->UseManualTime()->Unit(benchmark::kMillisecond);
static const Pair home("Entering a full workspace, to a new one", "entering/home.timesANewOne", 1.5);
static const Pair staff("The same among its staff", "entering/staff.timesANewOne", 1.5);
