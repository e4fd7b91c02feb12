/*
 * Times ReadDocumentTool on a long PDF, drawn by Qt into a temporary folder before the timed loop.
 * The argument picks the case: 1 times a read from the start, 2 times a read from 60,000 after an
 * untimed one from the start. Two copies of the file take turns, so that no read from the start
 * directly follows another of the same path.
 */
#include "FileTools/ReadDocumentTool.h"
#include "Pairs.h"
#include "Platform/Json.h"

#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// Beginning with a PDF of 300 pages (1), and reading on in it (2).
static void readDocument(benchmark::State &state)
{
    const QTemporaryDir folder;
    const QString paths[] = {folder.filePath("a.pdf"), folder.filePath("b.pdf")};
    {
        QPdfWriter writer(paths[0]);
        QPainter painter(&writer);
        for (int page = 0; page < 300; ++page) {
            if (page > 0)
                writer.newPage();
            for (int line = 1; line < 40; ++line)
                painter.drawText(500, 250 * line, "Words that fill a line of this long document, of which there are many.");
        }
    }
    QFile::copy(paths[0], paths[1]);
    const auto read = [](const QString &path, int from) {
        const Json input{{"path", path}, {"from", from}};
        benchmark::DoNotOptimize(ReadDocumentTool().run(ToolInput(QString::fromUtf8(JsonText::ordered(input))), {}));
    };
    int turn = 0;
    for (auto _ : state) {
        const QString &path = paths[turn++ % 2]; // the other one, or it would be known
        if (state.range(0) == 2) {
            // The read from the start has to happen, but its time is that of the other case, so
            // the clock stands still for it.
            state.PauseTiming();
            read(path, 0);
            state.ResumeTiming();
            read(path, 60'000);
        } else {
            read(path, 0);
        }
    }
}
BENCHMARK(readDocument)->Arg(1)->Arg(2)->Iterations(3)->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair readingOn("Reading on in a PDF of 300 pages, to beginning with it", "readDocument/2", "readDocument/1", 0.1);
