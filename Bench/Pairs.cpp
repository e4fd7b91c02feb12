#include "Pairs.h"

#include <QMap>
#include <benchmark/benchmark.h>
#include <cstdio>

namespace {

struct Wanted {
    QString what, first, second;
    double most;
};

class Reporter : public benchmark::ConsoleReporter {
public:
    void ReportRuns(const std::vector<Run> &runs) override
    {
        for (const Run &run : runs)
            if (!run.error_occurred && run.run_type == Run::RT_Iteration)
                times[name(run.run_name)] = time(run);
        ConsoleReporter::ReportRuns(runs);
    }

    QMap<QString, double> times; // in seconds

private:
    static QString name(const benchmark::BenchmarkName &of)
    {
        return QString::fromStdString(of.args.empty() ? of.function_name : of.function_name + '/' + of.args);
    }
    // As the measurement shows it: of the processor, unless it says otherwise.
    static double time(const Run &run)
    {
        const double all = run.run_name.time_type.empty() ? run.cpu_accumulated_time : run.real_accumulated_time;
        return all / double(run.iterations);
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

void Pair::run()
{
    Reporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter);
    std::printf("\n%-70s %8s %8s\n", "How many times as long", "takes", "may take");
    for (const auto &[what, first, second, most] : pairs()) {
        if (!reporter.times.contains(first) || !reporter.times.contains(second))
            continue;
        const double ratio = reporter.times[first] / reporter.times[second];
        std::printf("%-70s %8.2f %8.2f%s\n", qPrintable(what), ratio, most, ratio > most ? "  <- too long" : "");
    }
}
