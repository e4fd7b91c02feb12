/*
 * Times reading a list of 20 runs of research again after nothing has changed, with 20 or 2,000
 * documents in all. The files are written to a temporary workspace first and read once before the
 * loop. With a hundred times the documents, reading may take twice as long.
 */
#include "Pairs.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Records/Workspace.h"
#include "Research/Researches.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <thread>

// 20 runs, each with a bundle of its own. A plan has 10 documents at most.
static void refresh(benchmark::State &state)
{
    const QTemporaryDir folder;
    const Workspace place{.handle = "trial", .folder = folder.path()};
    const auto write = [&](const QString &name, const QByteArray &text) {
        // Cuts off the file's name to get its folder, which has to exist before the writing:
        // "knowledge/run0/part0.md" gives "knowledge/run0".
        Files::makeFolder(folder.filePath(name).section('/', 0, -2));
        Files::write(folder.filePath(name), text);
    };
    for (int run = 0; run < 20; ++run) {
        const QString name = QString("run%1").arg(run);
        Json documents = Json::array();
        // The argument counts the documents of all runs together: 2,000 gives each run 100, and 20
        // gives each one.
        for (int document = 0; document < state.range(0) / 20; ++document) {
            const QString file = QString("part%1").arg(document);
            write("knowledge/" + name + '/' + file + ".md", "# Part");
            // Documents past the tenth lie in the folder but not in the plan.
            if (document < 10)
                documents.push_back({{"name", file}});
        }
        write("knowledge/" + name + "/bundle.json", "{}");
        write("creations/" + name + "/creation.json",
            JsonText::pretty({{"blueprint", "deep-dive"}, {"title", name}, {"created", "2026-12-31T09:00:00Z"}}));
        write("creations/" + name + "/plan.json", JsonText::pretty({{"bundle", name}, {"documents", documents}}));
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(1100)); // until the folders have rested
    Workspaces::within(place, [&] {
        // The first reading, outside the measurement. It stops the program if a run is missing
        // from the list, as a quick reading of too little would look like a good figure.
        if (Researches::read().researches.size() != 20)
            qFatal("the runs aren't listed");
        for (auto _ : state)
            benchmark::DoNotOptimize(Researches::read());
    });
}
BENCHMARK(refresh)
    ->Name("look again at 20 runs of research, by their documents")
    ->Arg(20)
    ->Arg(2000)
    ->Iterations(100)
    ->Unit(benchmark::kMillisecond);
static const Pair research("20 runs of research with 2,000 documents again, to some with 20",
    "look again at 20 runs of research, by their documents/2000", "look again at 20 runs of research, by their documents/20", 2);
