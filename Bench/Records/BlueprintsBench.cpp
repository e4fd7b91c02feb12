/*
 * Times looking up one blueprint by its name, when it is alone and when 19 others lie beside it.
 * The limit of 1.2 leaves little room for reading the others as well.
 */
#include "Pairs.h"
#include "Platform/Files.h"
#include "Records/Blueprint.h"
#include "Records/Workspace.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// A creation's blueprint, among so many.
static void findBlueprint(benchmark::State &state)
{
    const QTemporaryDir workspace;
    // Each blueprint gets a description and three stages, every file with 1,500 bytes of text.
    for (int number = 0; number < state.range(); ++number) {
        const QString folder = workspace.filePath("extensions/blueprints/b" + QString::number(number));
        Files::makeFolder(folder + "/stages");
        Files::write(folder + "/BLUEPRINT.md", "---\ndescription: Sites\n---\n" + QByteArray("word ").repeated(300));
        for (const char *stage : {"1-plan", "2-draft", "3-pages"})
            Files::write(folder + "/stages/" + stage + ".md",
                "---\nproduces: a.md\nchecks: words a.md 9\n---\n" + QByteArray("word ").repeated(300));
    }
    // The loop runs inside the workspace, so entering it isn't measured.
    Workspaces::within({.folder = workspace.path()}, [&] {
        for (auto _ : state)
            benchmark::DoNotOptimize(Blueprints::named("b0"));
    });
}
BENCHMARK(findBlueprint)->Arg(1)->Arg(20)->Iterations(5000)->Unit(benchmark::kMicrosecond);
static const Pair among("A blueprint among 20, to one alone", "findBlueprint/20", "findBlueprint/1", 1.2);
