/*
 * Times gathering the things made in a workspace and its active chats, for the first time and
 * again. All four benchmarks use one workspace in one process, and they run in the order in which
 * they are registered. Each first time therefore has to be registered before its repeat and run
 * for one iteration only, or it would measure what was already read.
 */
#include "Made/ArtifactSearch.h"
#include "Pairs.h"
#include "Platform/Json.h"
#include "Sessions/Saved/SavedSession.h"

#include "Sessions/Saved/ActivityLog.h"
#include "Sessions/Saved/SessionStore.h"
#include "Shared/Chats/ActiveChats.h"

#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// A workspace with 1,000 saved chats and 2,000 pictures that were made in them.
static const Workspace &place()
{
    static const QTemporaryDir folder;
    static const Workspace place = [] {
        const Workspace place{.handle = "trial", .folder = folder.path()};
        const SessionStore store(place.folder + "/sessions");
        const QDateTime now = QDateTime::currentDateTimeUtc();
        // One session serves for all chats, with only its id changed before each save. Its 50
        // lines make 50,000 characters to a chat.
        SavedSession saved{.info = {.providerName = "local", .created = now, .updated = now}};
        for (int number = 0; number < 50; ++number)
            saved.history.append(Json{{"role", "user"}, {"text", QString(1000, 'x')}});
        QDir(place.folder).mkpath("files");
        for (int number = 0; number < 1000; ++number) {
            saved.info.id = QString::number(number);
            store.save(saved);
            for (const char *name : {"a", "b"}) {
                const QString file = QString("%1/files/%2%3.png").arg(place.folder, name, saved.info.id);
                Files::write(file, "x");
                // The log is what connects a picture with its chat: the entry has the chat's id
                // and, as its summary, the path of the file.
                store.log().add("tool", saved.info.id, {{"tool", "Image"}, {"input", "x"}, {"summary", file}, {"succeeded", true}});
            }
        }
        return place;
    }();
    return place;
}

template <class Work>
static void gather(benchmark::State &state, Work work)
{
    // The workspace is built as the argument is evaluated, before the loop, so its making isn't
    // timed.
    Workspaces::within(place(), [&] {
        for (auto _ : state)
            benchmark::DoNotOptimize(work());
    });
}

static const auto made = [] { return ArtifactSearch::gather(); };
static const auto active = [] { return ActiveChats::gather(QDateTime::currentDateTimeUtc(), std::chrono::hours(1)); };

// What was read once isn't read again.
BENCHMARK_CAPTURE(gather, made things the first time, made)->Iterations(1)->Unit(benchmark::kMillisecond);
// The macro makes a string of the case's name, spaces included, which gives the "gather/made
// things again" that is used below.
BENCHMARK_CAPTURE(gather, made things again, made)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(gather, active chats the first time, active)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(gather, active chats again, active)->Unit(benchmark::kMillisecond);
static const Pair madeAgain(
    "Gathering what was made again, to the first time", "gather/made things again", "gather/made things the first time", 0.5);
static const Pair activeAgain(
    "Gathering active chats again, to the first time", "gather/active chats again", "gather/active chats the first time", 0.2);
