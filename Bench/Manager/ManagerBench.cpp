/*
 * Times the manager's spending page, the adding up behind it, and the reading of an office. Data
 * is made before each loop, so the loops hold only the work in question. Two pairs set limits: the
 * page over many calls against few, and a second reading of an office against the first.
 */
#include "Manager/ManagerPlace.h"
#include "Manager/SampleOffice.h"
#include "Pairs.h"
#include "Platform/DataFolder.h"

#include <QEventLoop>
#include <benchmark/benchmark.h>

// Turning to what was spent in all time, over so many paid calls.
static void turnToSpending(benchmark::State &state)
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    // The totals are added up here, outside the loop, so that the loop times the page alone;
    // addUpSpending times the adding up.
    const ManagerRead read{.spending = PeriodSpending::of(SampleOffice::usage(state.range(0), now), now)};
    for (auto _ : state)
        benchmark::DoNotOptimize(ManagerPages::spending(read, {}, {}, "period/all"));
}
BENCHMARK(turnToSpending)->Arg(100)->Arg(100'000)->Unit(benchmark::kMicrosecond);
static const Pair spending(
    "Turning to the spending over 100,000 calls, to that over 100", "turnToSpending/100000", "turnToSpending/100", 2);

// The same calls, added up away from the main thread.
static void addUpSpending(benchmark::State &state)
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    const QList<UsageEntry> usage = SampleOffice::usage(100'000, now);
    for (auto _ : state)
        benchmark::DoNotOptimize(PeriodSpending::of(usage, now));
}
BENCHMARK(addUpSpending)->Unit(benchmark::kMillisecond);

// Of an office with 500 chats. Nothing changes between the readings.
static void readOffice(benchmark::State &state)
{
    // Static, so that both registrations of readOffice below share one filled office, and filling
    // it never counts.
    static const Workspace office = [] {
        const Workspace office = Workspaces::create("Office", "office", "", "", DataFolder::path());
        SampleOffice::fill(office, 500);
        return office;
    }();
    for (auto _ : state)
        Workspaces::within(office, [] { benchmark::DoNotOptimize(ManagerRead::read(QDateTime::currentDateTimeUtc())); });
}
// One iteration, as a second would no longer be the first. It has to stay registered ahead of
// readItAgain, since benchmarks run in the order of their registration.
BENCHMARK(readOffice)->Name("readOfficeForTheFirstTime")->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(readOffice)->Name("readItAgain")->UseRealTime()->Unit(benchmark::kMillisecond);
static const Pair officeAgain("Reading an unchanged office again, to the first time", "readItAgain", "readOfficeForTheFirstTime", 0.1);
