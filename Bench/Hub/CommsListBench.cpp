/*
 * Times how long a CommsList takes to refresh, once when it is new and then when it has already
 * been read. Both cases share one workspace with 1,000 chats, which is filled on first use and
 * outside the timed loop.
 */
#include "Hub/CommsList.h"
#include "Office.h"
#include "Pairs.h"

#include <QEventLoop>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

static const Workspace &office()
{
    static const QTemporaryDir folder;
    static const Workspace workspace = [] {
        const Workspace workspace{.handle = "office", .folder = folder.path()};
        Office::fill(workspace, 1000);
        return workspace;
    }();
    return workspace;
}

static void refresh(CommsList &list)
{
    // The list has to report its change after refresh() has returned: a quit before exec() has no
    // effect, and the loop would wait on.
    QEventLoop events;
    QObject::connect(&list, &CommsList::nowChanged, &events, &QEventLoop::quit);
    list.refresh();
    events.exec();
}

static void readTheHubsAgentsForTheFirstTime(benchmark::State &state)
{
    ChatSeen seen;
    CommsList list(office(), seen);
    for (auto _ : state)
        refresh(list);
}
BENCHMARK(readTheHubsAgentsForTheFirstTime)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

static void readThemAgain(benchmark::State &state)
{
    ChatSeen seen;
    CommsList list(office(), seen);
    refresh(list);
    for (auto _ : state)
        refresh(list);
}
BENCHMARK(readThemAgain)->UseRealTime()->Unit(benchmark::kMillisecond);
static const Pair again("Reading the hub's agents again, to the first time", "readThemAgain", "readTheHubsAgentsForTheFirstTime", 0.2);
