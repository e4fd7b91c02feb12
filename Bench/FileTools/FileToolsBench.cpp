/*
 * Measures the file tools against the programs that do the same, and what it costs to keep copies
 * of files that a command changes. The searches share one generated tree, which is built once, and
 * go through callTool or runProgram, which both check the number of hits. The commands share
 * changeTexts, which writes fresh texts outside the measured time and lets a given function run
 * the command. One such function takes the usual way through Tools::run, the other prepares the
 * sandbox itself and runs the tool directly.
 */
#include "Assembly/AllTools.h"
#include "Pairs.h"
#include "Platform/DataFolder.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Tools/FileVersions.h"

#include <QDir>
#include <QProcess>
#include <QStandardPaths>
#include <benchmark/benchmark.h>
#include <random>

// A source tree of 49,000 files with 60 MB in an agent's own folder. 7 of them are called "Needle", and "needle in the hay" stands in 10.
static const QString &sourceTree()
{
    static const QString path = [] {
        const QString folder = DataFolder::path() + "/files/tree";
        // The fixed seed gives the same tree in each run, so that times can be compared. Another
        // draw or another order of draws changes all texts after it.
        std::mt19937 random(1);
        // "needles" and "hay" are near misses: a search meets the beginning of the phrase often,
        // yet no line made of these words contains the whole of it.
        const QByteArrayList words{"return", "const", "result", "->", "(", ")", "{", "}", "value", "for", "if", "size", "==", "Text",
            "list", "append", "static", "// the next one", "std::", "void", "sensor", "kept", ";", "\"name\"", "0", "int", "needles",
            "hay"};
        for (int file = 0; file < 49'000; ++file) {
            QByteArray text;
            for (int line = 0; line < 32; ++line) {
                text += QByteArray(random() % 4 * 4, ' ');
                // The limit is drawn again before each word, so short lines are far more frequent
                // than long ones, and 12 words are the most.
                for (unsigned word = 0; word < random() % 13; ++word)
                    text += words[random() % words.size()] + ' ';
                text += '\n';
            }
            // True for 0, 4,900 and so on up to 44,100, so 10 files. The capitals differ from
            // those of the query, so only a search that ignores case finds them.
            if (file % 4900 == 0)
                text += "// Needle in the HAY\n";
            // 20 divides 500, so each module lies in one part. That makes 500 folders of 98 files,
            // all created by the first 500 files.
            const QString parent = QString("%1/part%2/module%3").arg(folder).arg(file % 20).arg(file % 500);
            if (file < 500)
                Files::makeFolder(parent);
            // True for 0, 7,000 and so on up to 42,000, which gives 7 names.
            QFile source(QString("%1/%2%3.cpp").arg(parent, file % 7000 == 0 ? "Needle" : "File").arg(file));
            source.open(QIODevice::WriteOnly);
            source.write(text);
        }
        return folder;
    }();
    return path;
}

// As an agent works there: calls pass the rules that come with the program.
static ToolContext contextIn(const QString &folder)
{
    // The tools must be handed over before one is run or looked up by name, and each benchmark
    // that uses them comes through here first.
    Tools::handOver(allTools());
    ToolContext context;
    context.folder = folder;
    Workspace workspace;
    workspace.handle = Workspaces::defaultHandle;
    workspace.folder = DataFolder::path();
    context.permissions = Permissions::load({}, true, workspace);
    return context;
}

static void callTool(benchmark::State &state, const QString &tool, const Json &input, const QString &expected)
{
    // Tree and context are prepared before the loop, so that only the call itself is timed.
    const ToolContext context = contextIn(sourceTree());
    for (auto _ : state)
        if (const ToolOutput output = Tools::run({"", tool, QString::fromUtf8(JsonText::compact(input))}, context);
            output.summary != expected)
            state.SkipWithError(output.text.toUtf8().constData());
}

static void runProgram(benchmark::State &state, const QString &program, const QStringList &arguments, qsizetype expected)
{
    for (auto _ : state) {
        QProcess process;
        process.start(program, arguments);
        process.waitForFinished();
        // Each hit is one line of output. The start of the process belongs to the measured time.
        if (process.readAllStandardOutput().count('\n') != expected)
            state.SkipWithError("something else was found");
    }
}

static void findFiles(benchmark::State &state)
{
    callTool(state, "find_files", {{"pattern", "needle*"}}, "7 files");
}

static void findFilesWithFind(benchmark::State &state)
{
    runProgram(state, "find", {sourceTree(), "-iname", "needle*"}, 7);
}

static void searchText(benchmark::State &state)
{
    callTool(state, "search_text", {{"query", "needle in the hay"}}, "10 lines in 10 files");
}

static void searchTextWithGrep(benchmark::State &state)
{
    // Recursive, with line numbers, without regard to case, and with the query as plain text. Line
    // numbers make the output comparable to that of a tool which tells the lines.
    runProgram(state, "grep", {"-rniF", "needle in the hay", sourceTree()}, 10);
}

static void searchTextWithRipgrep(benchmark::State &state)
{
    // Without rg only this benchmark reports an error, and the others still run.
    if (QStandardPaths::findExecutable("rg").isEmpty())
        return state.SkipWithError("rg isn't installed");
    // With -uu it also looks into ignored and hidden files, as grep does, so that both read the
    // same tree.
    runProgram(state, "rg", {"-uuniF", "needle in the hay", sourceTree()}, 10);
}

// A command changes 2,000 texts of the user's. `run` runs it.
static void changeTexts(benchmark::State &state, const std::function<ToolOutput(const QString &input, const ToolContext &context)> &run)
{
    const QString folder = DataFolder::path() + "/files/texts";
    ToolContext context = contextIn(folder);
    context.versions = std::make_shared<FileVersions>(DataFolder::path() + "/kept");
    // Shared by all calls and both benchmarks, so a text is new in each iteration. Otherwise
    // copies from an earlier round could serve again, and keeping them would seem cheaper than it
    // is.
    static int round = 0; // no text was there before
    // Reads the round when it is called, so the round must be raised before the texts are written.
    // File 7 in round 1 gets 100 lines "7, round 1".
    const auto text = [&](int file) { return QString("%1, round %2\n").arg(file).arg(round).repeated(100).toUtf8(); };
    for (auto _ : state) {
        state.PauseTiming();
        ++round;
        for (int file = 0; file < 2000; ++file) {
            const QString place = QString("%1/%2").arg(folder).arg(file % 4);
            if (file < 4)
                Files::makeFolder(place);
            QFile written(QString("%1/%2.txt").arg(place).arg(file));
            written.open(QIODevice::WriteOnly);
            written.write(text(file));
        }
        state.ResumeTiming();
        if (const ToolOutput output = run(R"({"command": "sed -i s/round/changed/ */*.txt"})", context); !output.succeeded)
            state.SkipWithError(output.text.toUtf8().constData());
    }
    QDir(folder).removeRecursively();
}

static void changeTextsKeepingThem(benchmark::State &state)
{
    changeTexts(state, [](const QString &input, const ToolContext &context) {
        const ToolOutput output = Tools::run({"", "run_terminal_command", input}, context);
        // Proves that copies were really kept. An empty answer becomes a refusal, which
        // changeTexts reports as an error, so the benchmark can't pass by skipping the work that
        // it measures.
        if (context.versions->kept("Terminal", "", output, context.folder).isEmpty())
            return ToolOutput::refused("nothing was kept", "");
        return output;
    });
}

static void changeTextsWithoutCopies(benchmark::State &state)
{
    // The context is taken by value, since a sandbox is set in it that must not stay for the next
    // iteration.
    changeTexts(state, [](const QString &input, ToolContext context) {
        const Tool &terminal = *Tools::tool("run_terminal_command");
        const ToolInput call(input);
        const PermissionRequest request = *terminal.permissionRequest(call, context);
        const HomeGround ground = Tools::homeGround(context, Tools::allowRules(context));
        ground.ownDeletes(request, context.folder);
        context.sandbox = ground.sandbox(request, context.folder);
        // Without a sandbox the command would need the user's consent, so it isn't run, and the
        // refusal shows up as an error.
        return context.sandbox ? terminal.run(call, context) : ToolOutput::refused("it would be asked about", "");
    });
}

// Each iteration writes 2,000 texts in untimed preparation, so a fixed small number keeps the
// whole run short.
BENCHMARK(changeTextsKeepingThem)->Iterations(5)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(changeTextsWithoutCopies)->Iterations(5)->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair keeping(
    "A command that changes 2,000 texts, to one of which no copies are kept", "changeTextsKeepingThem", "changeTextsWithoutCopies", 1.2);
BENCHMARK(findFiles)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(findFilesWithFind)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(searchText)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(searchTextWithGrep)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(searchTextWithRipgrep)->Unit(benchmark::kMillisecond)->UseRealTime();
// 1 asks the tool to be no slower than find itself, although find also has to start as a process.
static const Pair finding("Finding files by name in a source tree, to find", "findFiles", "findFilesWithFind", 1);
static const Pair besideGrep("Searching its text, to grep", "searchText", "searchTextWithGrep", 1);
static const Pair besideRipgrep("Searching its text, to ripgrep", "searchText", "searchTextWithRipgrep", 1.5);
