/*
 * Times finding all agents of a folder, with 100 and with 1,000 of them, created before the loop.
 */
#include "Pairs.h"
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
}
BENCHMARK(discoverAgents)->Arg(100)->Arg(1000)->Iterations(30)->Unit(benchmark::kMillisecond);
// Ten times the agents may take 15 times as long. Growth in step gives about 10, growth by the
// square about 100.
static const Pair staff("Reading 1,000 agents, to reading 100", "discoverAgents/1000", "discoverAgents/100", 15);
