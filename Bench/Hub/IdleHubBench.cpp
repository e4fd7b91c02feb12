#include "App/Life.h"
#include "Hub/CommsWindows.h"
#include "Manager/ManagerWindows.h"
#include "Office.h"
#include "Pairs.h"
#include "Platform/DataFolder.h"
#include "Providers/AddedModels.h"

#include <QEventLoop>
#include <QGuiApplication>
#include <QTimer>
#include <algorithm>
#include <benchmark/benchmark.h>
#include <ctime>

using namespace std::chrono_literals;

// As the program does, and not by looking again and again.
static void wait(std::chrono::seconds length)
{
    QEventLoop events;
    QTimer::singleShot(length, &events, &QEventLoop::quit);
    events.exec();
}

static double percentOfACore()
{
    wait(3s); // until nothing moves any more
    const std::clock_t before = std::clock();
    wait(10s); // in which each window looks again
    return double(std::clock() - before) / CLOCKS_PER_SEC * 10;
}

static QWindow *windowCalled(const QString &title)
{
    const QWindowList windows = QGuiApplication::topLevelWindows();
    const auto window = std::ranges::find(windows, title, &QWindow::title);
    if (window == windows.end())
        qFatal("there is no window called %s", qPrintable(title));
    return *window;
}

// The main window is closed, and nothing happens: with the hub open over 20 agents and 500 chats, with the manager's window, and when that
// is closed as well.
static void idleHub(benchmark::State &state)
{
    const Workspace workspace = Workspaces::shown();
    Office::fill(workspace, 500);
    const AddedModel model{.provider = "anthropic", .id = "quick", .name = "Quick"};
    AddedModels::add(model);
    AddedModels::makeDefault(model.reference());
    const Instance instance(DataFolder::path(), DataFolder::path());
    const Life life(instance, false);
    wait(7s); // through the launch screen
    for (auto _ : state) {
        windowCalled("Pellar")->close();
        CommsWindows::shared().show();
        state.counters["open"] = percentOfACore();
        windowCalled(workspace.name + " - Communications Hub")->close();
        ManagerWindows::shared().show();
        state.counters["manager"] = percentOfACore();
        windowCalled(workspace.name + " - Manager")->close();
        state.counters["closed"] = percentOfACore();
    }
}
BENCHMARK(idleHub)->Iterations(1)->Unit(benchmark::kMillisecond);
static const Pair hub("Percent of a core while the hub is open", "idleHub.open", 1);
static const Pair manager("Percent of a core while the manager's window is open", "idleHub.manager", 1);
static const Pair closed("Percent of a core when they were closed", "idleHub.closed", 1);
