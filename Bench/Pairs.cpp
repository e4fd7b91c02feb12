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

static double found(const Wanted &wanted, const QMap<QString, double> &figures)
{
    return figures[wanted.first] / (wanted.second.isEmpty() ? 1 : figures[wanted.second]);
}

// The measurement that gives a figure, without the counter's name.
static QString measurement(const QString &figure)
{
    return figure.section('.', 0, 0) + "(/|$)";
}

void Pair::run()
{
    Reporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter);
    const QMap<QString, double> figures = reporter.figures;
    QStringList rows;
    for (const Wanted &wanted : pairs()) {
        if (!figures.contains(wanted.first) || (!wanted.second.isEmpty() && !figures.contains(wanted.second)))
            continue;
        double is = found(wanted, figures);
        const char *note = "";
        // What else the computer does disturbs a measurement now and then, but hardly the same one twice.
        if (is > wanted.most) {
            const QString second = wanted.second.isEmpty() ? "" : '|' + measurement(wanted.second);
            benchmark::RunSpecifiedBenchmarks(&reporter, ("^(" + measurement(wanted.first) + second + ')').toStdString());
            is = found(wanted, reporter.figures);
            note = is > wanted.most ? "  <- too much, twice" : "  at the second try";
        }
        rows.append(QString::asprintf("%-80s %8.2f %8.2f%s", qPrintable(wanted.what), is, wanted.most, note));
    }
    std::printf("\n%-80s %8s %8s\n", "How many times as long, where nothing else is said", "is", "may be");
    for (const QString &text : rows)
        std::printf("%s\n", qPrintable(text));
}
