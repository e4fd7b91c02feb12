#include "Providers/Local.h"
#include "Records/Agent.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// Has to grow in step with the number of agents.
static void discoverAgents(benchmark::State &state)
{
    const QTemporaryDir workspace;
    for (int number = 0; number < state.range(); ++number)
        Agents::create({.name = "Ada", .handle = "a" + QString::number(number), .description = "Writes", .brain = Local::placeholder()},
            workspace.path());
    for (auto _ : state)
        benchmark::DoNotOptimize(Agents::discover(workspace.path()));
    state.SetComplexityN(state.range());
}
BENCHMARK(discoverAgents)->Arg(100)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->Complexity();
