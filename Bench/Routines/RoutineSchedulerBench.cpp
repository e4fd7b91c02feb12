/*
 * Times a tick of the scheduler over 50 routines, followed by finding them and reading one run of
 * each. The histories hold what was recorded for one run, or that 10,000 times over. The pair
 * allows 1.5 times as long, so the length of a history may hardly count.
 */
#include "Pairs.h"
#include "Platform/Files.h"
#include "Routines/RoutineScheduler.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// A look at 50 routines, and the reading of what views show of them.
static void lookAtRoutines(benchmark::State &state)
{
    const QTemporaryDir data;
    // One moment serves for creating, recording and every tick, so no time passes for the
    // scheduler between iterations.
    const QDateTime now = QDateTime::currentDateTimeUtc();
    const QString folder = data.filePath("routines");
    for (int number = 0; number < 50; ++number) {
        const Routine routine = Routines::create({.name = "Tidy up",
                                                     .handle = "r" + QString::number(number),
                                                     .prompt = "Tidy up",
                                                     .schedule = Schedule::read("@daily", QTimeZone::utc())},
            now, folder);
        Routines::record({.scheduled = now, .started = now, .ended = now, .note = "Decided on the way: approved Terminal(make)."}, routine);
        const QString history = routine.folder + "/runs.jsonl";
        // Writes the recorded run back as often as the argument says, which spares recording
        // 10,000 runs one by one.
        Files::write(history, Files::existing(history).repeated(state.range()));
    }
    RoutineScheduler scheduler(data.path(), {});
    for (auto _ : state) {
        scheduler.tick(now);
        // Finds the routines anew in each iteration, so this counts along with the tick.
        for (const Routine &routine : Routines::discover(folder).routines)
            benchmark::DoNotOptimize(Routines::runs(routine, 1));
    }
}
BENCHMARK(lookAtRoutines)->Arg(1)->Arg(10'000)->Iterations(50)->Unit(benchmark::kMillisecond);
static const Pair routines("A look at 50 routines that ran 10,000 times, to once", "lookAtRoutines/10000", "lookAtRoutines/1", 1.5);
