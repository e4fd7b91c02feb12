/*
 * Times writing a request that carries a chat of 2,000 messages, and beside it a bare copy of the
 * same bytes, which shows how much of the time copying alone would need. No pair sets a limit
 * here.
 */
#include "Platform/Json.h"
#include "Providers/KeptConversation.h"

#include <benchmark/benchmark.h>

namespace {

// A long chat, of which each request carries all.
struct LongChat : KeptConversation {
    LongChat() : KeptConversation(messages(), [](const Json &) { return std::optional<TranscriptEntry>(); }) { }
    using KeptConversation::written;

    // These three only fill in what the base class leaves open, so that a chat can be made. The
    // benchmarks don't call them.
    ProviderReply send(const QString &, const QList<Attachment> &, const OnUpdate &) override { return {}; }
    ProviderReply send(const QList<ToolResult> &, const OnUpdate &) override { return {}; }
    void replaceHistory(qsizetype, const QString &, const QString &) override { }

    static QList<Json> messages()
    {
        QList<Json> messages;
        // 50 rounds of 40 lengths, from 0 to 3,900 letters, make 3.9 million letters in all.
        for (int at = 0; at < 2000; ++at)
            messages.append(Json{{"role", at % 2 ? "assistant" : "user"}, {"content", std::string(at % 40 * 100, 'x')}});
        return messages;
    }
};

}

static void preparingARequest(benchmark::State &state)
{
    const LongChat chat;
    for (auto _ : state)
        benchmark::DoNotOptimize(chat.written(R"({"messages":)", "}"));
}
BENCHMARK(preparingARequest);

static void copyingItsBytes(benchmark::State &state)
{
    const QByteArray request = LongChat().written(R"({"messages":)", "}");
    // Pointer and size force a real copy; copying the QByteArray would only share its data.
    for (auto _ : state)
        benchmark::DoNotOptimize(QByteArray(request.constData(), request.size()));
}
BENCHMARK(copyingItsBytes);
