#include "Home.h"
#include "Web/OffscreenPage.h"

#include <QApplication>
#include <benchmark/benchmark.h>

// Measures in pairs: what the program does beside the plainest way to do it, in the same run.
int main(int count, char **words)
{
    const Home home;
    OffscreenPage::prepareEngine();
    QApplication application(count, words);
    benchmark::Initialize(&count, words);
    benchmark::RunSpecifiedBenchmarks();
}
