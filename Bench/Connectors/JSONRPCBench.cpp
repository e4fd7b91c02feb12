#include "Connectors/MCP/JSONRPCHTTP.h"
#include "Connectors/MCP/JSONRPCProcess.h"
#include "LocalServer.h"
#include "Pairs.h"
#include "Platform/Json.h"
#include "Web/HTTP.h"

#include <QDir>
#include <benchmark/benchmark.h>

using namespace std::chrono_literals;

// How long an answer of so many megabytes takes.
static void answerOfAProgram(benchmark::State &state)
{
    JSONRPCProcess server;
    // Each line that it reads is a request.
    server.start("id=0; while read -r line; do id=$((id + 1)); printf '{\"id\":%d,\"result\":{\"a\":\"' $id; head -c " +
            QString::number(state.range(0) * 1'000'000) + " /dev/zero | tr '\\0' x; echo '\"}}'; done",
        {}, QDir::homePath());
    for (auto _ : state)
        benchmark::DoNotOptimize(server.request("x", Json::object(), 60s));
    server.stop();
}
BENCHMARK(answerOfAProgram)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair ofProgram("An MCP server's answer of 10 MB, to one of 1 MB", "answerOfAProgram/10", "answerOfAProgram/1", 12);

static void answerOverHTTP(benchmark::State &state)
{
    // Made beforehand but for its number: to write it takes a server several times as long as to read it takes us.
    QByteArray answer = "data: {\"id\":        ,\"result\":{\"a\":\"" + QByteArray(state.range(0) * 1'000'000, 'x') + "\"}}\n\n";
    const LocalServer server([&](const auto &request, auto &client) {
        answer.replace(12, 7, QByteArray::number(request.number + 1).rightJustified(7));
        client.reply(200, answer, {{"Content-Type", "text/event-stream"}});
    });
    JSONRPCHTTP transport(server.url(), HTTP::session());
    for (auto _ : state)
        benchmark::DoNotOptimize(transport.request("x", Json::object(), 60s));
}
BENCHMARK(answerOverHTTP)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair overHTTP("The same over HTTP", "answerOverHTTP/10", "answerOverHTTP/1", 12);
