/*
 * Runs the benchmarks, keeps their figures by name and prints a table of the pairs with their
 * limits. Pairs are static objects in the files of the benchmarks, so they are listed before run
 * is called. A pair over its limit is measured again by a second process of the same program,
 * which gets the name of a file in its environment. Finding that name, run writes its figures
 * there and returns without a table, so a second process never starts a third.
 */
#include "Pairs.h"

#include "Platform/Files.h"

#include <QCoreApplication>
#include <QMap>
#include <QProcess>
#include <QTemporaryDir>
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
    // Colours only on a terminal, so that output led into a file has no control codes in it.
    Reporter() : ConsoleReporter(::isatty(STDOUT_FILENO) ? OO_Color : OO_None) { }

    void ReportRuns(const std::vector<Run> &runs) override
    {
        // Failed runs and aggregates such as means give no figure. A pair that lacks one is left
        // out of the table.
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
        // Only function and arguments make the name, as in "discoverAgents/1000". Additions of the
        // library such as "/iterations:30" or "/real_time" stay out, and pairs must not write
        // them.
        const QString name = QString::fromStdString(arguments.empty() ? function : function + '/' + arguments);
        // As the measurement shows it: of the processor, unless it says otherwise.
        const double seconds = run.run_name.time_type.empty() ? run.cpu_accumulated_time : run.real_accumulated_time;
        // Milliseconds for one iteration, whatever unit the console shows: 0.5 seconds over 100
        // iterations are 5.
        figures[name] = 1000 * seconds / double(run.iterations);
        for (const auto &[counter, value] : run.counters)
            figures[name + '.' + QString::fromStdString(counter)] = value;
    }
};

}

// Where a run writes its figures for another that has asked for them.
static const char *const figuresFile = "PELLAR_BENCH_FIGURES";

static QList<Wanted> &pairs()
{
    // Made at the first call, because static pairs in other files are constructed in no fixed
    // order among files, and a plain global list might not exist yet.
    static QList<Wanted> pairs;
    return pairs;
}

Pair::Pair(const QString &what, const QString &first, const QString &second, double most)
{
    pairs().append({what, first, second, most});
}

Pair::Pair(const QString &what, const QString &figure, double most) : Pair(what, figure, "", most) { }

// The ratio of both figures, or the first as it is. The names have to be in the map, as a missing
// one reads as 0.
static double found(const Wanted &wanted, const QMap<QString, double> &figures)
{
    return figures[wanted.first] / (wanted.second.isEmpty() ? 1 : figures[wanted.second]);
}

// The measurement that gives a figure, without the counter's name.
static QString measurement(const QString &figure)
{
    // Leaves room for what the library adds after a slash, yet "discoverAgents/100" doesn't bring
    // in "discoverAgents/1000".
    return figure.section('.', 0, 0) + "(/|$)";
}

// Measures these alone, in a process of its own: in this one, nothing is done for the first time any more.
static QMap<QString, double> measuredAgain(const Wanted &wanted)
{
    const QString second = wanted.second.isEmpty() ? "" : '|' + measurement(wanted.second);
    const QTemporaryDir folder;
    const QString file = folder.filePath("figures");
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(figuresFile, file);
    process.setProcessEnvironment(environment);
    process.start(QCoreApplication::applicationFilePath(), {"--benchmark_filter=^(" + measurement(wanted.first) + second + ')'});
    // Waits without a limit, as a benchmark may take longer than the default 30 seconds.
    process.waitForFinished(-1);
    QMap<QString, double> figures;
    // If the file can't be read, the map stays empty, and run keeps the first result.
    for (const QString &line : QString(Files::read(file).value_or("")).split('\n', Qt::SkipEmptyParts))
        figures[line.section('\t', 0, 0)] = line.section('\t', 1).toDouble();
    return figures;
}

void Pair::run()
{
    Reporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter);
    const QMap<QString, double> &figures = reporter.figures;
    if (const QString file = qEnvironmentVariable(figuresFile); !file.isEmpty()) {
        QString lines;
        // 17 digits bring a double back exactly.
        for (const auto &[name, figure] : figures.asKeyValueRange())
            lines += name + '\t' + QString::number(figure, 'g', 17) + '\n';
        Files::write(file, lines.toUtf8());
        return;
    }
    QStringList rows;
    for (const Wanted &wanted : pairs()) {
        // Happens when a filter has left out one of the two.
        if (!figures.contains(wanted.first) || (!wanted.second.isEmpty() && !figures.contains(wanted.second)))
            continue;
        double is = found(wanted, figures);
        const char *note = "";
        // What else the computer does disturbs a measurement now and then, but hardly the same one twice.
        if (is > wanted.most) {
            const QMap<QString, double> others = measuredAgain(wanted);
            const double again = found(wanted, others);
            // A missing first figure would read as 0 and pass, so it is asked for. A missing
            // second one divides by 0 and is over the limit anyway.
            const bool isWithin = others.contains(wanted.first) && again <= wanted.most;
            is = isWithin ? again : is;
            note = isWithin ? "  at the second try" : "  <- too much, twice";
        }
        rows.append(QString::asprintf("%-80s %8.2f %8.2f%s", qPrintable(wanted.what), is, wanted.most, note));
    }
    std::printf("\n%-80s %8s %8s\n", "How many times as long, where nothing else is said", "is", "may be");
    for (const QString &text : rows)
        std::printf("%s\n", qPrintable(text));
}
