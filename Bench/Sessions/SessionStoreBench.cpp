/*
 * Times listing 1,000 saved chats, once for the first time and then again, and beside it a bare
 * look at their files. All three share one store, filled at the first use. The first listing has
 * to stay registered ahead of the others, or it would no longer be the first.
 */
#include "Pairs.h"
#include "Platform/Json.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Saved/SessionStore.h"

#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// A thousand chats of 100 messages each.
static const SessionStore &chats()
{
    // Declared before the store that writes into it, so the folder outlasts the store.
    static const QTemporaryDir workspace;
    static const SessionStore store = [] {
        const SessionStore store(workspace.filePath("sessions"));
        const QDateTime now = QDateTime::currentDateTimeUtc();
        // One chat saved under a thousand ids. Each holds 100,000 letters, so about 100 MB are
        // written in all.
        SavedSession saved{.info = {.providerName = "local", .created = now, .updated = now}};
        for (int number = 0; number < 100; ++number)
            saved.history.append(Json{{"role", "user"}, {"text", QString(1000, 'x')}});
        for (int number = 0; number < 1000; ++number) {
            saved.info.id = QString::number(number);
            store.save(saved);
        }
        return store;
    }();
    return store;
}

static void listChatsForTheFirstTime(benchmark::State &state)
{
    // Fills the store before the loop, so that the saving isn't measured.
    const SessionStore &store = chats();
    for (auto _ : state)
        benchmark::DoNotOptimize(store.list());
}
BENCHMARK(listChatsForTheFirstTime)->Iterations(1)->Unit(benchmark::kMillisecond);

static void listChatsAgain(benchmark::State &state)
{
    // Lists once beforehand, so that this is a repeated listing even when a filter runs this
    // benchmark alone.
    chats().list();
    for (auto _ : state)
        benchmark::DoNotOptimize(chats().list());
}
BENCHMARK(listChatsAgain)->Unit(benchmark::kMillisecond);

// The least that any listing has to do: see whether the files are still the same.
static void lookAtTheirFiles(benchmark::State &state)
{
    for (auto _ : state)
        for (const QFileInfo &file : QDir(chats().folder).entryInfoList(QDir::Files, QDir::Unsorted))
            benchmark::DoNotOptimize(file.lastModified());
}
BENCHMARK(lookAtTheirFiles)->Unit(benchmark::kMillisecond);
static const Pair listing("Listing 1,000 chats again, to a look at their files", "listChatsAgain", "lookAtTheirFiles", 1.5);
