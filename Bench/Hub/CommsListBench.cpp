#include "Hub/CommsList.h"
#include "Providers/Local.h"
#include "Sessions/SessionStore.h"

#include <QEventLoop>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// 20 agents with a thousand saved chats.
static const Workspace &office()
{
    static const QTemporaryDir folder;
    static const Workspace workspace = [] {
        const Workspace workspace{.handle = "office", .folder = folder.path()};
        Workspaces::within(workspace, [] {
            const QDateTime now = QDateTime::currentDateTimeUtc();
            for (int number = 0; number < 20; ++number)
                Agents::create(
                    {.name = "Ada", .handle = "ada-" + QString::number(number), .brain = Local::placeholder()}, Agents::folder());
            for (int number = 0; number < 1000; ++number) {
                SavedSession saved{.info = {.id = QString::number(number),
                                       .agent = "ada-" + QString::number(number % 20),
                                       .providerName = "local",
                                       .created = now,
                                       .updated = now}};
                for (int line = 0; line < 20; ++line)
                    saved.history.append(Json{{"role", "user"}, {"text", QString(1000, 'x')}});
                SessionStore().save(saved);
            }
        });
        return workspace;
    }();
    return workspace;
}

static void refresh(CommsList &list)
{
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

// At most a fifth of that.
static void readThemAgain(benchmark::State &state)
{
    ChatSeen seen;
    CommsList list(office(), seen);
    refresh(list);
    for (auto _ : state)
        refresh(list);
}
BENCHMARK(readThemAgain)->UseRealTime()->Unit(benchmark::kMillisecond);
