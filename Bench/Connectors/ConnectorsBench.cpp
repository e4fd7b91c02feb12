#include "Connectors/Calls.h"
#include "Connectors/MailAccounts.h"

#include <benchmark/benchmark.h>

// A home of 100,000 files, 20 of which are called "Needle".
static const QString &largeHome()
{
    static const QString path = [] {
        const QString folder = QDir::homePath() + "/Archive";
        for (int file = 0; file < 100'000; ++file) {
            const QString parent = QString("%1/Year %2/Folder %3").arg(folder).arg(file % 20).arg(file % 2000);
            if (file < 2000)
                Files::makeFolder(parent);
            QFile(QString("%1/%2 %3.txt").arg(parent, file % 5000 == 0 ? "The Needle" : "Letter").arg(file)).open(QIODevice::WriteOnly);
        }
        return folder;
    }();
    return path;
}

static void call(benchmark::State &state, const QString &connector, const QString &tool, const Json &input, const QString &expected)
{
    for (auto _ : state)
        if (const ConnectorResult result = called(connector, tool, input); result.summary != expected)
            state.SkipWithError(result.text.toUtf8().constData());
}

static void findName(benchmark::State &state)
{
    call(state, "spotlight", "search_files", {{"query", "needle"}, {"names_only", true}, {"folder", largeHome()}}, "20 found");
}
BENCHMARK(findName)->Name("a name in 100,000 files")->Unit(benchmark::kMillisecond)->UseRealTime();

static void findWithFind(benchmark::State &state)
{
    for (auto _ : state)
        if (Programs::run({.program = "find", .arguments = {largeHome(), "-iname", "*needle*"}}).output.count('\n') != 20)
            state.SkipWithError("something else was found");
}
BENCHMARK(findWithFind)->Name("the same with find -iname")->Unit(benchmark::kMillisecond)->UseRealTime();

// The second time, and all after it. The first looks through the whole mailbox.
static void listLetters(benchmark::State &state)
{
    static QProcess &bus = *new QProcess;
    static const MailAccounts &accounts = [&]() -> const MailAccounts & {
        const QString address = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS");
        bus.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
        bus.start("dbus-daemon", {"--session", "--nofork", "--nopidfile", "--address=" + address});
        while (!QFile::exists(address.section('=', 1)))
            sleepFor(std::chrono::milliseconds(10));
        Programs::run({.program = "gnome-keyring-daemon", .arguments = {"--unlock", "--components=secrets"}, .input = "password"});
        return *new MailAccounts({"100", "30000"});
    }();
    const QString mailbox = QString::number(state.range(0));
    const Json input{{"mailbox", mailbox}, {"account", "Work"}};
    (void)accounts;
    called("mail", "list_messages", input);
    call(state, "mail", "list_messages", input, "20 of " + mailbox + " messages");
}
BENCHMARK(listLetters)->Name("the newest letters of")->Arg(100)->Arg(30'000)->Unit(benchmark::kMillisecond)->UseRealTime();
