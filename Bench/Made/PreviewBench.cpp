/*
 * Times making small pictures of seven kinds of file, first from new and then again. look hands
 * the work to an Errand and waits in an event loop until the function for its end calls quit.
 */
#include "Made/Previews/FilePicture.h"
#include "Made/SampleMade.h"
#include "Pairs.h"

#include <QEventLoop>
#include <benchmark/benchmark.h>

// As large as a tile needs them, one after the other.
static void look(const SampleMade &made)
{
    QEventLoop events;
    const Errand errand(
        [&] {
            for (const char *name : {"waves.png", "tower.jpg", "waves.mp4", "paper.pdf", "drawing.svg", "letter.md", "shop/index.html"})
                benchmark::DoNotOptimize(FilePicture::of(made.file(name), 240));
        },
        [&](std::future<void>) { events.quit(); });
    events.exec();
}

static void seeThumbnailsForTheFirstTime(benchmark::State &state)
{
    const SampleMade made;
    for (auto _ : state)
        look(made);
}
BENCHMARK(seeThumbnailsForTheFirstTime)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

// What would need a program finds none.
static void seeThemAgain(benchmark::State &state)
{
    const SampleMade made;
    // This untimed look makes the pictures while PATH still leads to the programs.
    look(made);
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", "");
    for (auto _ : state)
        look(made);
    // The environment belongs to the whole process, so benchmarks that run later need the old path
    // back.
    qputenv("PATH", path);
}
BENCHMARK(seeThemAgain)->Iterations(50)->UseRealTime()->Unit(benchmark::kMillisecond);
static const Pair thumbnails("Seeing thumbnails again, to the first time", "seeThemAgain", "seeThumbnailsForTheFirstTime", 0.1);
