/*
 * Measures the connectors for files and mail by calling their tools as a whole. The search for a
 * name is set beside the find program on the same files, and the listing of a large mailbox beside
 * that of a small one. Each iteration also checks its result, so that a quick but wrong answer is
 * reported as an error and not as a good time.
 */
#include "Connectors/Calls.h"
#include "Connectors/MailAccounts.h"
#include "Keyring.h"
#include "Pairs.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Programs/Programs.h"

#include <QDir>
#include <QTest>
#include <benchmark/benchmark.h>

// A home of 100,000 files, 20 of which are called "Needle".
static const QString &largeHome()
{
    // Built by the first caller and then shared, as 100,000 files take long to write.
    static const QString path = [] {
        const QString folder = QDir::homePath() + "/Archive";
        for (int file = 0; file < 100'000; ++file) {
            // 20 divides 2,000, so the year follows from the folder's number. That makes 2,000
            // folders of 50 files, and the first 2,000 files have created them all.
            const QString parent = QString("%1/Year %2/Folder %3").arg(folder).arg(file % 20).arg(file % 2000);
            if (file < 2000)
                Files::makeFolder(parent);
            // True for 0, 5,000 and so on up to 95,000, which gives the 20 hits that both searches
            // expect.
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
    // The files are there before the loop starts, since largeHome() is called while the input is
    // put together.
    call(state, "spotlight", "search_files", {{"query", "needle"}, {"names_only", true}, {"folder", largeHome()}}, "20 found");
}
BENCHMARK(findName)->Name("a name in 100,000 files")->Unit(benchmark::kMillisecond)->UseRealTime();

static void findWithFind(benchmark::State &state)
{
    // find writes one line for each hit, so the line ends are counted.
    for (auto _ : state)
        if (Programs::run({.program = "find", .arguments = {largeHome(), "-iname", "*needle*"}}).output.count('\n') != 20)
            state.SkipWithError("something else was found");
}
BENCHMARK(findWithFind)->Name("the same with find -iname")->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair names("A name in 100,000 files, to find -iname", "a name in 100,000 files", "the same with find -iname", 1.5);

// The newest letters of a mailbox that was listed once before.
static void listMailbox(benchmark::State &state, const QString &size)
{
    // Static, so that both sizes share one keyring and one set of accounts. The keyring is made
    // first and therefore outlives the accounts.
    static const Keyring bus;
    static const MailAccounts accounts({"100", "30000"});
    const Json input{{"account", "Work"}, {"mailbox", size}, {"previews", false}};
    for (int time = 0; time < 2; ++time) {
        called("mail", "list_messages", input);
        QTest::qWait(500); // the library tidies up meanwhile
    }
    call(state, "mail", "list_messages", input, "20 of " + size + " messages");
}
BENCHMARK_CAPTURE(listMailbox, small, "100")->Name("listing a mailbox of 100 letters")->Unit(benchmark::kMillisecond)->UseRealTime();
// The Pair below finds the benchmarks by these names, so a name must be changed in both places.
BENCHMARK_CAPTURE(listMailbox, large, "30000")->Name("listing one of 30,000")->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair mailboxes(
    "Listing a mailbox of 30,000 letters, to one of 100", "listing one of 30,000", "listing a mailbox of 100 letters", 1.5);
