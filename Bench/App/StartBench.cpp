#include "Pairs.h"
#include "Providers/AddedModels.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QSettings>
#include <QTest>
#include <algorithm>
#include <benchmark/benchmark.h>
#include <unistd.h>

// A program beside this one, on the user's screen where there is one.
class Started : public QProcess {
public:
    explicit Started(const QString &name)
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        if (environment.contains("DISPLAY") || environment.contains("WAYLAND_DISPLAY"))
            environment.remove("QT_QPA_PLATFORM");
        environment.insert("PELLAR_NO_KEYS", "1");
        environment.insert("QT_LOGGING_RULES", "qt.scenegraph.time.renderloop=true"); // it tells of each picture
        setProcessEnvironment(environment);
        setReadChannel(StandardError);
        start(QCoreApplication::applicationDirPath() + '/' + name, QStringList());
    }
    ~Started() override
    {
        kill();
        waitForFinished();
    }

    void waitForPicture()
    {
        QByteArray told;
        while (!told.contains("Frame prepared") && !told.contains("Frame rendered")) { // by a thread of its own, or without one
            if (!waitForReadyRead())
                qFatal("%s shows nothing", qPrintable(program()));
            told += readAllStandardError();
        }
    }

    double processorSeconds() const
    {
        QFile facts(QString("/proc/%1/stat").arg(processId()));
        if (!facts.open(QIODevice::ReadOnly))
            qFatal("%s has ended", qPrintable(program()));
        const QByteArrayList words = facts.readAll().split(')').last().split(' ');
        return (words[12].toDouble() + words[13].toDouble()) / ::sysconf(_SC_CLK_TCK);
    }
};

static double secondsToPicture(const QString &name)
{
    QElapsedTimer timer;
    timer.start();
    Started(name).waitForPicture();
    return timer.nsecsElapsed() / 1e9;
}

// From the start of the program to the first picture of its window.
static void firstPicture(benchmark::State &state)
{
    secondsToPicture("pellar"); // writes its caches
    QList<double> ratios;
    for (auto _ : state) {
        const double empty = secondsToPicture("emptyWindow");
        ratios.append(secondsToPicture("pellar") / empty);
    }
    std::ranges::sort(ratios);
    state.counters["timesAnEmptyWindow"] = ratios[ratios.size() / 2];
}
BENCHMARK(firstPicture)->Iterations(11)->Unit(benchmark::kMillisecond);
static const Pair start("The first picture of the window, to that of an empty one", "firstPicture.timesAnEmptyWindow", 1.15);

// The main window is open with its toolbar, and nobody does anything. The minutes in which the face looks about don't count.
static void idle(benchmark::State &state)
{
    QSettings(qEnvironmentVariable("XDG_CONFIG_HOME") + "/com.pellar.app/preferences.ini", QSettings::IniFormat)
        .setValue("faceBehaviorsOff", QStringList("lively"));
    const QString models = qEnvironmentVariable("XDG_DATA_HOME") + "/com.pellar.app/workspace/models.json";
    const AddedModel model{.provider = "anthropic", .id = "quick", .name = "Quick"};
    QDir().mkpath(QFileInfo(models).path());
    AddedModels::add(model, models);
    AddedModels::makeDefault(model.reference(), models);
    Started program("pellar");
    QTest::qWait(10000); // until nothing moves any more
    for (auto _ : state) {
        const double before = program.processorSeconds();
        QTest::qWait(10000);
        state.counters["percentOfACore"] = (program.processorSeconds() - before) * 100 / 10;
    }
}
BENCHMARK(idle)->Iterations(1)->Unit(benchmark::kMillisecond);
static const Pair resting("Percent of a core while the main window rests", "idle.percentOfACore", 1);
