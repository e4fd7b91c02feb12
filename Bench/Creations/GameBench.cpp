/*
 * Measures how fast the starter game can be computed in a web page. The game is served by a
 * preview and loaded once, so the loop times only its steps.
 */
#include "Creations/Services.h"
#include "Pairs.h"
#include "Platform/ThisProgram.h"
#include "Wait.h"
#include "Web/PagePicture.h"

#include <benchmark/benchmark.h>

using namespace std::chrono_literals;

// Ten seconds of the game that agents begin with.
static void tenSecondsOfPlay(benchmark::State &state)
{
    awaited([&] {
        const QUrl address(Services::preview(ThisProgram::resource("library/game/starter/game"), "game", "game", false).address);
        PagePicture page(1280, address, true);
        page.load(address, 30s);
        // The value of the expression is its last part, the number of steps. 600 are asked for in
        // each iteration, so fewer than 100 means that the game stands still.
        for (auto _ : state)
            if (page.webView.evaluate("game.advance(1, ['start']), game.advance(600), game.state.steps").toInt() < 100)
                state.SkipWithError("It isn't played.");
        Services::stopAll();
    });
}
BENCHMARK(tenSecondsOfPlay)->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair play("Milliseconds for ten seconds of a game", "tenSecondsOfPlay", 1000);
