#include "Assembly/AllTools.h"
#include "Platform/EndSignals.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Task.h"
#include "Platform/ThisProgram.h"
#include "Providers/Prices.h"
#include "Providers/Providers.h"
#include "Records/Keys.h"
#include "Trials/TrialRun.h"
#include "Web/OffscreenPage.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QProcess>
#include <QTemporaryDir>
#include <QTextStream>
#include <csignal>
#include <sys/prctl.h>
#include <unistd.h>

// A trial's own process tells its result in a last line, which begins with this.
static constexpr char resultSign = '\x1e';

static void say(const QString &line)
{
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    QTextStream(stdout) << line << Qt::endl;
}

// The keys in variables such as ANTHROPIC_API_KEY, by the names that models have for them. They leave the environment: whatever an agent
// runs could print it.
static QMap<QString, QString> takeKeys()
{
    QMap<QString, QString> keys;
    for (const QString name : {"Anthropic", "Google", "OpenAI", "xAI"}) {
        const QByteArray variable = name.toUpper().toLatin1() + "_API_KEY";
        if (const QString key = qEnvironmentVariable(variable).trimmed(); !key.isEmpty())
            keys[name] = key;
        qunsetenv(variable);
    }
    return keys;
}

// The part that runs one trial: in a process and a data folder of its own. What an earlier trial left there could pass for its work.
static int runOne(int count, char **words)
{
    ::prctl(PR_SET_PDEATHSIG, SIGTERM);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QFile input;
    if (!input.open(stdin, QIODevice::ReadOnly))
        return 2;
    const std::optional<QMap<QString, QString>> given = JsonObject::table(JsonText::read(input.readAll()).value_or(Json()));
    const Keys keys{{std::make_shared<MemoryKeys>(given.value_or(QMap<QString, QString>()))}};
    OffscreenPage::prepareEngine();
    QApplication application(count, words);
    EndSignals::quitInOrder();
    Tools::handOver(allTools());

    const Trials::Setting setting{
        .model = Providers::model(words[3]).value(), .apiKey = keys.finder(), .report = say, .programs = {"com.pellar.app"}};
    std::optional<TrialResult> result;
    const Errand errand([&] { return Trials::run(Trials::read(words[2]), setting); },
        [&](auto done) {
            result = done.get();
            QCoreApplication::exit();
        });
    QCoreApplication::exec();
    if (!result)
        return 128 + SIGINT;
    say(resultSign +
        QString::fromUtf8(JsonText::ordered(
            {{"failures", result->failures}, {"cost", result->cost}, {"seconds", result->seconds}, {"reply", result->reply}})));
    return 0;
}

// Prints what it says, and gives back its result; null when it ended without one.
static Json follow(QProcess &process)
{
    Json result;
    while (process.canReadLine() || process.waitForReadyRead(-1)) {
        while (process.canReadLine()) {
            const QByteArray line = process.readLine();
            if (line.startsWith(resultSign))
                result = JsonText::read(line.mid(1)).value_or(Json());
            else
                say(QString::fromUtf8(line).chopped(1));
        }
    }
    process.waitForFinished(-1);
    return result;
}

static bool pass(const Trial &trial, const Model &model, const QString &data, const QMap<QString, QString> &keys)
{
    say("\n" + trial.name + ", with " + model.name + (trial.description.isEmpty() ? "" : ": " + trial.description));
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("DOZEVOR_ADID", data);
    process.setProcessEnvironment(environment);
    process.start(QCoreApplication::applicationFilePath(), {"--one", trial.folder, model.reference()});
    process.write(JsonText::ordered(JsonObject::of(keys)));
    process.closeWriteChannel();
    const Json result = follow(process);

    const QStringList failures =
        result.is_null() ? QStringList{"It ended without a result."} : JsonObject::texts(result, "failures").value_or(QStringList());
    const QString cost = Prices::shown(JsonObject::number(result, "cost").value_or(0));
    say(QString("%1: %2 (%3, %4 s)")
            .arg(trial.name, failures.isEmpty() ? "passed" : "FAILED", cost.isEmpty() ? "free" : cost)
            .arg(qRound(JsonObject::number(result, "seconds").value_or(0))));
    for (const QString &failure : failures)
        say("  - " + failure);
    if (failures.isEmpty())
        QDir(data).removeRecursively();
    else if (QFileInfo::exists(data))
        say("  Its folder: " + data);
    return failures.isEmpty();
}

static Model modelFor(const Trial &trial, const QString &wanted)
{
    const QString name = wanted.isEmpty() ? trial.model : wanted;
    if (name.isEmpty())
        throw Failure("The " + trial.name + " trial names no model: give one with --model.");
    const std::optional<Model> model = Providers::model(name);
    if (!model)
        throw Failure("There's no model called " + name + '.');
    if (!Prices::price(*model))
        throw Failure("What " + model->name + " costs isn't known, so no limit would hold. Give its price in " + Prices::file() + '.');
    return *model;
}

int main(int count, char **words)
{
    if (count == 4 && qstrcmp(words[1], "--one") == 0)
        ThisProgram::end(runOne(count, words));

    const QMap<QString, QString> keys = takeKeys();
    QCoreApplication application(count, words);
    QCommandLineParser line;
    line.setApplicationDescription("Lets agents do real jobs, and tells what came of them and what it cost.");
    line.addHelpOption();
    line.addOptions({{"model", "The model that does them; without it, each trial's own.", "provider/id"},
        {"data", "Where each trial gets its data folder; without it, among the temporary files.", "folder"},
        {"in", "A folder with further trials. May be given several times.", "folder"}});
    line.addPositionalArgument("trials", "Their names; without any, all of them.", "[trials...]");
    line.process(application);

    Tools::handOver(allTools()); // trials name them
    const TrialCatalog catalog = Trials::discover(line.values("in"));
    for (const QString &problem : catalog.problems)
        say(problem);
    int failed = catalog.problems.isEmpty() ? 0 : 1;
    const QStringList wanted = line.positionalArguments();
    const QString place = line.isSet("data") ? QDir(line.value("data")).absolutePath() : QDir::tempPath();
    try {
        QList<std::pair<Trial, Model>> chosen;
        QStringList unknown = wanted;
        for (const Trial &trial : catalog.trials)
            if (wanted.isEmpty() || unknown.removeAll(trial.name) > 0)
                chosen.append({trial, modelFor(trial, line.value("model"))});
        if (!unknown.isEmpty())
            throw Failure("There's no trial called " + unknown.join(", ") + '.');
        for (const auto &[trial, model] : chosen) {
            const QString data = place + "/trial-" + trial.name + '-' + QString::number(QDateTime::currentMSecsSinceEpoch(), 36);
            failed += pass(trial, model, data, keys) ? 0 : 1;
        }
    } catch (const Failure &failure) {
        say(failure.message());
        failed = 1;
    }
    ThisProgram::end(failed == 0 ? 0 : 1);
}
