/*
 * Times searching, reading, writing, showing and checking bundles of knowledge. bundleOf writes a
 * bundle once for each size and hands the same one to all benchmarks that ask for that size, so
 * what one of them writes is there for the next. Most of them compare what they get with what the
 * bundle is known to hold, and report an error if it is too little or different. Where a repeated
 * call is to be measured, the first one is made before the loop.
 */
#include "Creations/FinishStage.h"
#include "Creations/StageStep.h"
#include "Knowledge/KnowledgeChanges.h"
#include "Knowledge/KnowledgeDocument.h"
#include "Knowledge/KnowledgeMaking.h"
#include "Knowledge/KnowledgeSearch.h"
#include "Library/Bundles/BundleReader.h"
#include "Pairs.h"
#include "Platform/DataFolder.h"
#include "Platform/Files.h"
#include "Platform/Json.h"

#include <QProcess>
#include <QTest>
#include <benchmark/benchmark.h>
#include <random>

static const Workspace &workspace()
{
    static const Workspace workspace{.handle = "bench", .name = "Bench", .folder = DataFolder::path() + "/knowledge-bench"};
    return workspace;
}

// A bundle of so many documents of some 2 KB each, about as many words as people use.
static const KnowledgeBundle &bundleOf(int size)
{
    static QMap<int, KnowledgeBundle> made;
    if (made.contains(size))
        return made[size];
    // The generator starts afresh for each size, so the first 20 notes of the large bundle have
    // the same text as those of the small one.
    std::mt19937 random(1);
    const KnowledgeBundle bundle = Workspaces::within(
        workspace(), [&] { return Knowledge::create("Bundle of " + QString::number(size), "Much to know", {}, "bench"); });
    for (int number = 0; number < size; ++number) {
        QByteArray text = "---\ntype: Note\ntitle: Note " + QByteArray::number(number) + "\ndescription: About a thing\n---\n\n";
        for (int word = 0; word < 330; ++word)
            text += "word" + QByteArray::number(random() % 400 * (random() % 40)) + (word % 12 == 11 ? '\n' : ' ');
        // In a bundle of 2,000 these are notes 0, 200 and so on to 1800, so 10 documents match.
        // All three words stand on one line, so grep finds 10 lines for each of them.
        if (number % 200 == 0)
            text += "The refund policy for enterprise customers.\n";
        Files::write(QString("%1/note-%2.md").arg(bundle.folder).arg(number), text);
    }
    // The reference returned is to the entry in the map, which outlives the local bundle.
    return made[size] = bundle;
}

// The second time, and three runs of grep, one for each word.
static void searchKnowledge(benchmark::State &state)
{
    const KnowledgeBundle &bundle = bundleOf(2000);
    const auto search = [&] { return Knowledge::search("refund policy enterprise", {bundle}, {}, {}, 10).size(); };
    search();
    for (auto _ : state)
        if (search() != 10)
            state.SkipWithError("something else was found");
}

static void searchKnowledgeWithGrep(benchmark::State &state)
{
    const KnowledgeBundle &bundle = bundleOf(2000);
    for (auto _ : state)
        for (const char *word : {"refund", "policy", "enterprise"}) {
            QProcess process;
            process.start("grep", {"-rniF", word, bundle.folder});
            process.waitForFinished();
            if (process.readAllStandardOutput().count('\n') != 10)
                state.SkipWithError("something else was found");
        }
}

static void writeDocument(benchmark::State &state)
{
    const KnowledgeBundle &bundle = bundleOf(state.range());
    // The counter lives in the lambda, so each call writes another body, and no write repeats the
    // text before it. The name stays "new", so the bundle doesn't grow with the number of
    // iterations.
    auto write = [&, number = 0]() mutable {
        Knowledge::write({.type = "Note", .title = "New", .body = QString::number(++number)}, "new", bundle, "bench");
    };
    write();
    for (auto _ : state)
        write();
}

static void showFrontPageAgain(benchmark::State &state)
{
    const KnowledgeBundle &bundle = bundleOf(state.range());
    BundleReader reader({.bundle = bundle}, workspace());
    int read = 0;
    QObject::connect(&reader, &BundleReader::wasRead, [&read] { ++read; });
    const auto refresh = [&] {
        // The count is taken before the refresh, so the wait also ends if wasRead comes while
        // refresh() is still running. While nothing happens, processEvents sleeps.
        const int before = read;
        reader.refresh();
        while (read == before)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    };
    refresh();
    for (auto _ : state)
        refresh();
}

static void readDocuments(benchmark::State &state)
{
    const KnowledgeBundle &bundle = bundleOf(2000);
    // More than 2,000 is no error, because writeDocument writes its "new" into this same bundle.
    for (auto _ : state)
        if (Knowledge::documents(bundle).size() < 2000)
            state.SkipWithError("documents are missing");
}

// The last check of research that went into the bundle.
static void checkDeepDive(benchmark::State &state)
{
    const KnowledgeBundle &bundle = bundleOf(2000);
    const Creation dive{.title = "Dive", .folder = DataFolder::path() + "/dive-bench"};
    Files::makeFolder(dive.folder);
    // The plan names three notes that bundleOf has written, so the check deals with documents that
    // exist.
    Files::write(dive.folder + "/plan.json",
        JsonText::ordered({{"bundle", bundle.handle}, {"documents", {{{"name", "note-1"}}, {{"name", "note-2"}}, {{"name", "note-3"}}}}}));
    Files::write(dive.folder + "/sources.json", "{}");
    Workspaces::within(workspace(), [&] {
        // This step names before.json, and so does the check, so it has to be taken first. It
        // isn't timed.
        StageSteps::take(StageSteps::read("inventory plan.json before.json"), dive);
        const StageCheck check = StageChecks::parse("dived plan.json sources.json before.json review");
        for (auto _ : state)
            if (StageChecks::found(check, dive).size() < 5)
                state.SkipWithError("it found too little");
    });
}

BENCHMARK(readDocuments)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(checkDeepDive)->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair checking("The last check of research, to reading the bundle's 2,000 documents", "checkDeepDive", "readDocuments", 2);
BENCHMARK(searchKnowledge)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(searchKnowledgeWithGrep)->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair searching("Searching 2,000 documents again, to grep for each word", "searchKnowledge", "searchKnowledgeWithGrep", 1);
// Runs for at least a second, so that a single slow write weighs less in the average.
BENCHMARK(writeDocument)->Arg(20)->Arg(2000)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(1);
static const Pair writing("Writing into a bundle of 2,000 documents, to one of 20", "writeDocument/2000", "writeDocument/20", 1.5);
BENCHMARK(showFrontPageAgain)->Arg(20)->Arg(2000)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(1);
static const Pair frontPage(
    "The front page of a bundle of 2,000 documents again, to one of 20", "showFrontPageAgain/2000", "showFrontPageAgain/20", 2);
