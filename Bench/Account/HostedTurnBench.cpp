/*
 * Times a turn through the user's account beside the bare requests beneath it, so that what the
 * account and its routing add shows as a ratio. Each benchmark starts a CloudServer of its own,
 * signs a member in and only then sets the delay, so the preparations stay quick and the loops are
 * ruled by the slow answers. One loop asks CloudRouting for the route again at each turn, the
 * other calls CloudClient::work directly.
 */
#include "Account/CloudAccount.h"
#include "CloudServer.h"
#include "Pairs.h"
#include "Platform/Json.h"
#include "Providers/AddedModels.h"
#include "Providers/Cloud/CloudRouting.h"
#include "Wait.h"

#include <QTest>
#include <benchmark/benchmark.h>

using namespace std::chrono_literals;

static CloudWork hello()
{
    return {CloudWork::Generate{{.service = CloudService::Intelligence, .prompt = "Hello"}, QUuid::createUuid()}};
}

// A turn of an agent through the user's account, with a service that takes 100 ms for each answer …
static void aHostedTurn(benchmark::State &state)
{
    CloudServer cloud;
    const auto kept = std::make_shared<KeptToken>();
    kept->token = cloud.member("ada@mail.test");
    CloudAccount account(std::make_shared<CloudSession>(cloud.client(), kept, CloudClient::text(QUuid::createUuid()), "1.0"));
    account.start();
    // The loop uses the route without a check, so both the account and its route must be there
    // before it starts.
    if (!QTest::qWaitFor([&] { return account.isReady() && CloudRouting::route(AddedModels::file()); }))
        return state.SkipWithError("the account isn't there");
    cloud.delay = 100ms;
    for (auto _ : state)
        awaited([] { return CloudRouting::route(AddedModels::file())->perform(hello()); });
}
// Real time, because a turn is mostly waiting, which processor time would leave out.
BENCHMARK(aHostedTurn)->Iterations(20)->Unit(benchmark::kMillisecond)->UseRealTime();

// … and the two requests that it needs: whether the account has the model, and the generation.
static void membershipAndGeneration(benchmark::State &state)
{
    CloudServer cloud;
    const CloudClient client = cloud.client();
    const Json refresh{{"op", "refresh"}, {"refresh", cloud.member("ada@mail.test")}};
    const QString access = client.request("POST", "auth", refresh).get<QString>("access");
    const QString owner = client.request("GET", "me", {}, {.access = access}).get<QString>("accountId");
    cloud.delay = 100ms;
    for (auto _ : state)
        client.work(hello(), owner, [&] { return access; });
}
BENCHMARK(membershipAndGeneration)->Iterations(20)->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair hostedTurn(
    "A turn through the account, to the two requests that it needs", "aHostedTurn", "membershipAndGeneration", 1.1);
