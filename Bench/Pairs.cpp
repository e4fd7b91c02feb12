#include "Pairs.h"

#include <QMap>
#include <benchmark/benchmark.h>
#include <cstdio>
#include <unistd.h>

namespace {

struct Wanted {
    QString what, first, second; // the second is empty for a figure by itself
    double most;
};

class Reporter : public benchmark::ConsoleReporter {
public:
    Reporter() : ConsoleReporter(::isatty(STDOUT_FILENO) ? OO_Color : OO_None) { }

    void ReportRuns(const std::vector<Run> &runs) override
    {
        for (const Run &run : runs)
            if (!run.error_occurred && run.run_type == Run::RT_Iteration)
                keep(run);
        ConsoleReporter::ReportRuns(runs);
    }

    QMap<QString, double> figures;

private:
    void keep(const Run &run)
    {
        const auto &[function, arguments] = std::tie(run.run_name.function_name, run.run_name.args);
        const QString name = QString::fromStdString(arguments.empty() ? function : function + '/' + arguments);
        // As the measurement shows it: of the processor, unless it says otherwise.
        const double seconds = run.run_name.time_type.empty() ? run.cpu_accumulated_time : run.real_accumulated_time;
        figures[name] = 1000 * seconds / double(run.iterations);
        for (const auto &[counter, value] : run.counters)
            figures[name + '.' + QString::fromStdString(counter)] = value;
    }
};

}

static QList<Wanted> &pairs()
{
    static QList<Wanted> pairs;
    return pairs;
}

Pair::Pair(const QString &what, const QString &first, const QString &second, double most)
{
    pairs().append({what, first, second, most});
}

Pair::Pair(const QString &what, const QString &figure, double most) : Pair(what, figure, "", most) { }

void Pair::run()
{
    Reporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter);
    const QMap<QString, double> &figures = reporter.figures;
    std::printf("\n%-80s %8s %8s\n", "How many times as long, where nothing else is said", "is", "may be");
    for (const auto &[what, first, second, most] : pairs()) {
        if (!figures.contains(first) || (!second.isEmpty() && !figures.contains(second)))
            continue;
        const double found = figures[first] / (second.isEmpty() ? 1 : figures[second]);
        std::printf("%-80s %8.2f %8.2f%s\n", qPrintable(what), found, most, found > most ? "  <- too much" : "");
    }
}
