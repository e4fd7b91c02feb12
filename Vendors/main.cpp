#include "CloudByHand.h"
#include "Keyring.h"
#include "MediaVendors.h"
#include "Platform/Json.h"
#include "Platform/ThisProgram.h"
#include "Providers/AddedModels.h"
#include "Providers/Anthropic.h"
#include "Records/Keys.h"

#include <QCoreApplication>
#include <QDir>
#include <QTextStream>

static const char example[] = R"({
  "chat": [
    {"when": "note", "answers": [
      {"text": "I'll write it down.", "calls": [{"name": "write_file", "input": {"path": "note.md", "content": "The fox is red.\n"}}]},
      "It's in note.md."
    ]},
    {"answers": [{"text": "Hello! I say what script.json tells me to.", "seconds": 1}]}
  ],
  "seconds": 20,
  "troubles": {}
}
)";

// A home in the folder, with a runtime folder elsewhere: the names of sockets have to be short.
static void settle(const QDir &folder, const QString &runtime)
{
    if (!qEnvironmentVariableIsSet("XAUTHORITY"))
        qputenv("XAUTHORITY", QFile::encodeName(QDir::homePath() + "/.Xauthority"));
    const QString home = folder.filePath("home");
    const QList<std::pair<const char *, QString>> places{{"HOME", home}, {"XDG_DATA_HOME", home + "/.local/share"},
        {"XDG_CONFIG_HOME", home + "/.config"}, {"XDG_CACHE_HOME", home + "/.cache"}, {"XDG_STATE_HOME", home + "/.local/state"},
        {"XDG_RUNTIME_DIR", runtime}};
    QString lines;
    const auto set = [&](const char *name, const QString &value) {
        qputenv(name, QFile::encodeName(value));
        lines += QString("export %1='%2'\n").arg(name, value);
    };
    for (const auto &[name, place] : places) {
        QDir().mkpath(place);
        set(name, place);
    }
    set("DBUS_SESSION_BUS_ADDRESS", "unix:path=" + runtime + "/bus");
    Files::write(folder.filePath("environment"), lines.toUtf8());
}

// Plays the vendors for the program that is named, on a home and a keyring in the folder, until it ends; with "cloud" in front, Pellar
// Cloud too. Without a program, until it is stopped: whoever reads the folder's "environment" first can then start and kill programs at
// will.
int main(int count, char **words)
{
    const bool hasCloud = count > 1 && qstrcmp(words[1], "cloud") == 0;
    if (hasCloud)
        --count, ++words;
    if (count < 2)
        qFatal("vendors [cloud] FOLDER [PROGRAM [WORD...]]");
    const QDir folder(QDir(words[1]).absolutePath());
    const QTemporaryDir runtime;
    settle(folder, runtime.path());
    ThisProgram::set({.identifier = "com.pellar.app", .hasOwnData = true}); // its preferences and models are made ready
    QCoreApplication application(count, words);
    const Keyring keyring;

    const QString script = folder.filePath("script.json");
    if (!QFile::exists(script))
        Files::write(script, example);
    const MediaVendors vendors(script, [&](const MediaVendors::Order &order) {
        const Json entry{{"kind", order.kind}, {"model", order.model}, {"cost", order.cost}, {"id", order.id}, {"prompt", order.prompt}};
        Files::append(folder.filePath("book.jsonl"), JsonText::ordered(entry));
        QTextStream(stdout) << JsonText::ordered(entry) << Qt::endl;
    });
    std::optional<CloudByHand> cloud;
    if (hasCloud)
        cloud.emplace(script);
    KeychainKeys keys("com.pellar.app.providers");
    for (const char *name : {"Anthropic", "Google", "OpenAI", "xAI"})
        keys.set(QString("played-key"), name);
    if (AddedModels::saved().isEmpty()) {
        const Model model = Anthropic().models().first();
        AddedModels::add({.provider = model.provider, .id = model.id, .name = model.name, .contextWindow = model.contextWindow});
    }
    QTextStream(stdout) << "The agents say what stands in " << script << "; what is made and charged goes into book.jsonl beside it."
                        << Qt::endl;

    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    program.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGTERM); });
    QObject::connect(&program, &QProcess::finished, &application, &QCoreApplication::exit);
    QObject::connect(&program, &QProcess::errorOccurred, &application, [&] { qFatal("%s", qPrintable(program.errorString())); });
    const QStringList command = application.arguments().mid(2);
    if (!command.isEmpty())
        program.start(command.first(), command.mid(1));
    return QCoreApplication::exec();
}
