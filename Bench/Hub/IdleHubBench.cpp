#include "App/Life.h"
#include "Hub/CommsWindows.h"
#include "Manager/ManagerWindows.h"
#include "Office.h"
#include "Platform/DataFolder.h"
#include "Providers/AddedModels.h"

#include <QEventLoop>
#include <QGuiApplication>
#include <QQuickWindow>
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
    wait(5s); // until nothing moves any more
    const std::clock_t before = std::clock();
    wait(20s);
    return double(std::clock() - before) / CLOCKS_PER_SEC * 5;
}

static QWindow *windowCalled(const QString &title)
{
    const QWindowList windows = QGuiApplication::topLevelWindows();
    const auto window = std::ranges::find(windows, title, &QWindow::title);
    if (window == windows.end())
        qFatal("there is no window called %s", qPrintable(title));
    return *window;
}

// The main window is closed, and nothing happens. With the hub open this has to stay below 1 percent of a core, over 20 agents and 500
// chats, and with the manager's window too; when that is closed as well, it is as if it had never been opened.
static void idleHub(benchmark::State &state)
{
    QQuickWindow::setGraphicsApi(QSGRendererInterface::Software); // as the program does without a graphics card
    const Workspace workspace = Workspaces::shown();
    Office::fill(workspace, 500);
    const AddedModel model{.provider = "anthropic", .id = "quick", .name = "Quick"};
    AddedModels::add(model);
    AddedModels::makeDefault(model.reference());
    const Instance instance(DataFolder::path(), DataFolder::path());
    const Life life(instance, false);
    wait(15s); // through the launch screen
    for (auto _ : state) {
        windowCalled("Pellar")->close();
        state.counters["neverOpened"] = percentOfACore();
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
