/*
 * Times a round of the agent loop beside the same exchange held with the placeholder model
 * directly. Both take their conversation from one function, so what differs is the work of the
 * loop itself, which may add a tenth.
 */
#include "Pairs.h"
#include "Platform/Json.h"
#include "Providers/Local.h"
#include "Sessions/Turns/AgentLoop.h"
#include "Tools/PlayedTool.h"

#include <benchmark/benchmark.h>

static const QString prompt = "read a.txt";

static std::unique_ptr<ProviderConversation> conversation()
{
    // Answers "done" without reading a file. It is handed over before the definitions are asked
    // for below, so that the conversation knows it.
    Tools::handOver({std::make_shared<PlayedTool>(
        "read_file", "Read", [](const QString &, const ToolContext &) { return ToolOutput{.text = "done"}; })});
    return Local().conversation({}, Local::placeholder(), Tools::definitions(), {});
}

static void aRoundOfTheLoop(benchmark::State &state)
{
    for (auto _ : state)
        AgentLoop::run({.prompt = prompt}, *conversation(), {}, [](const AgentEvent &) {});
}
// Real time, since pauses use no processor time.
BENCHMARK(aRoundOfTheLoop)->MinWarmUpTime(0.3)->UseRealTime()->Unit(benchmark::kMillisecond);

// What the placeholder takes for its pauses.
static void theModelAlone(benchmark::State &state)
{
    const OnUpdate ignore = [](const ProviderUpdate &) {};
    for (auto _ : state) {
        const auto model = conversation();
        const ProviderReply reply = model->send(prompt, ignore);
        // The result goes back under the id of the call it answers, so the first reply has to
        // contain a tool call.
        model->send({{.id = reply.toolCalls.at(0).id, .output = "done"}}, ignore);
    }
}
BENCHMARK(theModelAlone)->MinWarmUpTime(0.3)->UseRealTime()->Unit(benchmark::kMillisecond);
static const Pair loop("A round of the agent loop, to the model alone", "aRoundOfTheLoop", "theModelAlone", 1.1);
