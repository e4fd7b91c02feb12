/*
 * Times two things done for the hosted model: building a turn in a short and in a long chat, and
 * preparing photographs. A function installed here answers in place of the service, so no network
 * is waited for. The pair holds the long chat to 1.3 times the short one.
 */
#include "Pairs.h"
#include "Platform/Json.h"
#include "Providers/AddedModels.h"
#include "Providers/Cloud/CloudAttachments.h"
#include "Providers/Cloud/CloudInference.h"

#include <QBuffer>
#include <QImage>
#include <benchmark/benchmark.h>

// Whatever is said before, a turn of the hosted model is built in the same time: the service is sent only the last 256 messages.
static void aHostedTurnInAChatOf(benchmark::State &state)
{
    // Stays installed beyond this function unless cleared, hence the clear at the end with the
    // same file.
    CloudRouting::install("acct", {CloudService::Intelligence}, {}, AddedModels::file(), [](const CloudWork &) {
        return CloudOutcome{CloudOutcome::Result{{.state = CloudJob::State::Completed}, "Done."}};
    });
    QList<Json> messages;
    // Roles alternate, beginning with the user, and the lengths go round from 0 to 3,900 letters:
    // message 41 has 100.
    for (int at = 0; at < state.range(0); ++at)
        messages.append(Json{{"role", at % 2 ? "model" : "user"}, {"text", std::string(at % 40 * 100, 'x')}});
    const auto chat = CloudInference().conversation({}, CloudInference::text(), {}, "Be brief.", messages);
    const qsizetype count = chat->historyCount();
    for (auto _ : state) {
        chat->send("Go on", [](const ProviderUpdate &) {});
        // Takes back what the turn added. Without it the chat would grow with every iteration.
        chat->rewind(count);
    }
    CloudRouting::clear(AddedModels::file());
}
BENCHMARK(aHostedTurnInAChatOf)->Arg(256)->Arg(20'000)->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair hostedTurn(
    "Building a hosted turn after 20,000 messages, to one after 256", "aHostedTurnInAChatOf/20000", "aHostedTurnInAChatOf/256", 1.3);

// They are made small side by side.
static void photographsForTheHostedModel(benchmark::State &state)
{
    QImage image(4000, 3000, QImage::Format_RGB32);
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            image.setPixel(x, y, qRgb((x * y) >> 12, x >> 4, (x + y * 3) >> 5));
    QByteArray data;
    QBuffer buffer(&data);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "JPEG");
    const QList<Attachment> photographs(state.range(0), {"~/photo.jpg", Attachment::Kind::Image, "image/jpeg", data});
    for (auto _ : state)
        benchmark::DoNotOptimize(CloudAttachments::pages(photographs));
}
// Real time, as the processor time is that of the main thread and would miss work done on others.
BENCHMARK(photographsForTheHostedModel)->Arg(1)->Arg(12)->Unit(benchmark::kMillisecond)->UseRealTime();
