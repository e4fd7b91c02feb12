/*
 * Times turning HTML into text and reading frontmatter, each on a short text and on one with 16
 * times the repetitions. The texts are built before the loop, and the bytes processed are reported
 * as well, so that the speeds for both lengths can be compared directly.
 */
#include "Formats/Documents/HTMLText.h"
#include "Formats/Frontmatter.h"
#include "Pairs.h"

#include <benchmark/benchmark.h>

// Both have to grow with the text and no faster.

static void htmlToText(benchmark::State &state)
{
    // Each repetition leaves its last anchor open and has a bare "<" in a script, so that unclosed
    // tags pile up with the length.
    const QString page = "<head><title>News</title></head>" +
        QString("<h2>Today</h2><p>Rain &amp; wind, <a href=\"/more?a=1&amp;b=2\">more</a><br>tomorrow.</p><script>a < b</script><a name=x>")
            .repeated(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(HTMLText::extract(page, QUrl("https://example.org/")));
    state.SetBytesProcessed(state.iterations() * page.size() * sizeof(QChar));
}
BENCHMARK(htmlToText)->Arg(1'000)->Arg(16'000)->Unit(benchmark::kMillisecond);
// Time that grows with the text comes to about 16 times, and time that grows with its square to
// 256.
static const Pair pages("The text of a web page 16 times as long", "htmlToText/16000", "htmlToText/1000", 24);

static void readFrontmatter(benchmark::State &state)
{
    QString record = "---\r\n";
    for (int at = 0; at < state.range(0); ++at)
        record += QString("name%1: 'a'\r\nlist%1:\r\n  - One\r\n  - two\r\n").arg(at);
    record += "---\r\n" + QString("Some words of the body.\r\n").repeated(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(Frontmatter::read(record));
    state.SetBytesProcessed(state.iterations() * record.size() * sizeof(QChar));
}
BENCHMARK(readFrontmatter)->Arg(1'000)->Arg(16'000)->Unit(benchmark::kMillisecond);
static const Pair records("A record 16 times as long", "readFrontmatter/16000", "readFrontmatter/1000", 24);
