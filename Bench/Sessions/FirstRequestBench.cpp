#include "Assembly/AllTools.h"
#include "Platform/Json.h"
#include "Providers/Prices.h"
#include "Providers/Providers.h"
#include "Sessions/Session.h"
#include "StrictVendor.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// What the first request of a new chat costs: when the vendor knows nothing of it, and when another chat has just begun, so that the tools
// are in its cache. A token counts as four bytes.
static void theFirstRequestOfAChat(benchmark::State &state)
{
    Tools::handOver(allTools());
    const StrictVendor vendor("anthropic", [](const auto &) { return StrictVendor::Answer{.text = "Hello."}; });
    const QTemporaryDir folder;
    Workspace workspace;
    workspace.folder = folder.path();
    const Model model = Providers::named("anthropic")->models().first();
    for (auto _ : state) {
        const auto chat = Workspaces::within(workspace,
            [&] { return std::make_shared<Session>(Session::New{.agent = Agent::plain(), .model = model, .folder = folder.path()}); });
        chat->send({"Hello"}, [](const AgentEvent &) {});
    }
    const Json request = JsonText::read(vendor.requests().last().body).value();
    const auto tokens = [](const Json &part) { return JsonText::ordered(part).size() / 4; };
    const qint64 all = tokens(request), tools = tokens(request["tools"]);
    state.counters["tokens"] = all;
    state.counters["ofTools"] = tools;
    state.counters["cents"] = 100 * Prices::cost({.input = all}, model);
    state.counters["centsWithCache"] = 100 * Prices::cost({.input = all, .cachedInput = tools}, model);
}
BENCHMARK(theFirstRequestOfAChat)->UseRealTime()->Unit(benchmark::kMillisecond);
