#include "Themes/ThemeChoice.h"

#include <benchmark/benchmark.h>

// Each value that the slider passes is kept.
static void aStepOfTheStrengthSlider(benchmark::State &state)
{
    Backdrop backdrop;
    for (auto _ : state) {
        backdrop.strength = backdrop.strength > 0.9 ? 0 : backdrop.strength + 0.01;
        ThemeChoice::shared().setBackdrop(backdrop);
    }
}
BENCHMARK(aStepOfTheStrengthSlider)->Iterations(500)->Unit(benchmark::kMicrosecond);
