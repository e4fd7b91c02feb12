#include "Browser/Browser.h"
#include "Browser/BrowserAddress.h"
#include "Browser/BrowserIcons.h"
#include "Pairs.h"

#include <QEventLoop>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

static const QUrl site("http://127.0.0.1:1/");

// Else each end of a load begins to look for the site's icon, and thousands of threads disturb what is measured.
static void learnThatItHasNoIcon()
{
    QEventLoop loop;
    bool isKnown = false;
    BrowserIcons::shared().find(BrowserAddress::usualIcon(site), site, [&](const QString &) {
        isKnown = true;
        loop.quit();
    });
    if (!isKnown)
        loop.exec();
}

// How long the end of a page's load holds the main thread, by the number of pages that were visited before.
static void endLoading(benchmark::State &state)
{
    learnThatItHasNoIcon();
    const QTemporaryDir folder;
    Browser browser({.handle = "visits", .folder = folder.path()});
    for (int page = 0; page < state.range(0); ++page)
        browser.history()->note("A page", QUrl("http://a.invalid/" + QString::number(page)));
    browser.history()->finish();
    int page = 0;
    for (auto _ : state) {
        state.PauseTiming();
        browser.tab()->take("Another page", site.resolved(QUrl(QString::number(++page % 20))), false, 1, false, false);
        browser.history()->finish();
        state.ResumeTiming();
        browser.tab()->finish();
    }
}
BENCHMARK(endLoading)->Arg(20)->Arg(2000)->Iterations(5000)->Unit(benchmark::kMicrosecond);
static const Pair visits("The end of a page's load after 2,000 visits, to after 20", "endLoading/2000", "endLoading/20", 1.2);
