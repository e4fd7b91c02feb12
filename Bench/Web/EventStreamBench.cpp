#include "LocalServer.h"
#include "Pairs.h"
#include "Platform/Json.h"
#include "Web/HTTP.h"

#include <benchmark/benchmark.h>
#include <curl/curl.h>

// 50 MB of events as a model vendor sends them, each written when it is ready.
static LocalServer &server()
{
    static LocalServer server([](const auto &, auto &client) {
        const QByteArray word = "event: content_block_delta\ndata: {\"type\":\"content_block_delta\",\"index\":0,\"delta\":{\"type\":"
                                "\"text_delta\",\"text\":\"a few words of an answer\"}}\n\n";
        client.beginStream();
        for (qsizetype sent = 0; sent < 50'000'000; sent += word.size())
            client.sendPiece(word);
        client.endStream();
    });
    return server;
}

static void eventStream(benchmark::State &state)
{
    for (auto _ : state) {
        int events = 0;
        HTTP::postJSONEvents(server().url(), {}, "{}", HTTP::session(), {}, {}, {}, [&](const Json &) { return ++events, 200; });
        benchmark::DoNotOptimize(events);
    }
}
BENCHMARK(eventStream)->Unit(benchmark::kMillisecond)->UseRealTime();

static void eventStreamByBareDownload(benchmark::State &state)
{
    for (auto _ : state) {
        CURL *easy = curl_easy_init();
        curl_easy_setopt(easy, CURLOPT_URL, server().url().toEncoded().constData());
        curl_easy_setopt(
            easy, CURLOPT_WRITEFUNCTION, +[](const char *, size_t, size_t count, void *) { return count; });
        curl_easy_perform(easy);
        curl_easy_cleanup(easy);
    }
}
BENCHMARK(eventStreamByBareDownload)->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair events("Reading an event stream, to downloading it", "eventStream", "eventStreamByBareDownload", 1.5);
