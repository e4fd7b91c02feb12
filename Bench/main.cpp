#include "Home.h"
#include "Pairs.h"
#include "Web/OffscreenPage.h"

#include <QApplication>
#include <QQuickWindow>
#include <benchmark/benchmark.h>

// Measures in pairs: what the program does beside the plainest way to do it, in the same run.
int main(int count, char **words)
{
    const Home home;
    if (qEnvironmentVariableIsSet("DISPLAY") || qEnvironmentVariableIsSet("WAYLAND_DISPLAY"))
        qunsetenv("QT_QPA_PLATFORM"); // windows are measured on a screen, where there is one
    QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
    OffscreenPage::prepareEngine();
    QApplication application(count, words);
    char brief[] = "--benchmark_min_time=0.2"; // unless another one is asked for
    std::vector<char *> options(words, words + count);
    options.insert(options.begin() + 1, brief);
    int all = int(options.size());
    benchmark::Initialize(&all, options.data());
    Pair::run();
}
