/*
 * Times FileSearch against grep and find, on the same folders and for the same matches. Two trees
 * of files are built in temporary folders, each on its first use, and are kept until the program
 * ends. The benchmarks fetch their tree before they call measure, so the building isn't timed. How
 * many matches there are follows from how the trees are made, and measure turns another count into
 * an error, so a search can't look fast by missing some.
 */
#include "Formats/FileSearch.h"
#include "Platform/Files.h"

#include <QProcess>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <random>

// A source tree of 4,000 files with 50 MB, in which "needle in the hay" stands in every 400th file.
static const QString &sourceTree()
{
    static const QTemporaryDir folder;
    static const QString path = [] {
        // The seed is fixed, so that the words are the same in every run and times can be
        // compared.
        std::mt19937 random(1);
        const QByteArrayList words{"return", "const", "result", "->", "(", ")", "{", "}", "value", "for", "if", "size", "==", "Text",
            "list", "append", "static", "// the next one", "std::", "void", "sensor", "kept", ";", "\"name\"", "0", "int", "needles",
            "hay"};
        for (int file = 0; file < 4000; ++file) {
            QByteArray text;
            for (int line = 0; line < 300; ++line) {
                text += QByteArray(random() % 4 * 4, ' ');
                // The limit is drawn again before each word, so lines are mostly short: after
                // three words, a draw of 0 to 3 out of 0 to 12 ends the line.
                for (unsigned word = 0; word < random() % 13; ++word)
                    text += words[random() % words.size()] + ' ';
                text += '\n';
            }
            // Files 0, 400 and so on to 3600 get the line, which makes 10. The words above can't
            // form it by chance, as "needles" has an s before its space. Its capitals differ from
            // those searched for.
            if (file % 400 == 0)
                text += "// Needle in the HAY\n";
            const QString parent = folder.filePath(QString("part%1/module%2").arg(file % 20).arg(file % 200));
            Files::makeFolder(parent);
            Files::write(QString("%1/File%2.cpp").arg(parent).arg(file), text);
        }
        return folder.path();
    }();
    return path;
}

// 49,000 empty files, of which 7 are called "Needle".
static const QString &manyFiles()
{
    static const QTemporaryDir folder;
    static const QString path = [] {
        for (int file = 0; file < 49'000; ++file) {
            const QString parent = folder.filePath(QString("part%1/module%2").arg(file % 20).arg(file % 500));
            // As 500 is a multiple of 20, the module's number settles the part too. The first 500
            // files therefore meet every folder once, and later ones find theirs there.
            if (file < 500)
                Files::makeFolder(parent);
            QFile(QString("%1/%2%3.txt").arg(parent, file % 7000 == 0 ? "Needle" : "File").arg(file)).open(QIODevice::WriteOnly);
        }
        return folder.path();
    }();
    return path;
}

// How many lines the program writes.
static qsizetype linesOf(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.start(program, arguments);
    // A program that can't be started writes nothing, which gives 0 lines and so an error in
    // measure.
    process.waitForFinished();
    return process.readAllStandardOutput().count('\n');
}

template <class Count>
static void measure(benchmark::State &state, qsizetype expected, Count count)
{
    for (auto _ : state)
        if (count() != expected)
            state.SkipWithError("something else was found");
}

static void searchForText(benchmark::State &state)
{
    const QString folder = sourceTree();
    measure(state, 10, [&] { return FileSearch::lines("needle in the hay", false, folder, "", {}, 100).found.size(); });
}

static void searchForTextWithGrep(benchmark::State &state)
{
    const QString folder = sourceTree();
    measure(state, 10, [&] { return linesOf("grep", {"-rniF", "needle in the hay", folder}); });
}

static void searchForName(benchmark::State &state)
{
    const QString folder = manyFiles();
    measure(state, 7, [&] { return FileSearch::files(folder, "needle*", 100).found.size(); });
}

static void searchForNameWithFind(benchmark::State &state)
{
    const QString folder = manyFiles();
    // No shell stands between, so find gets the star as it is.
    measure(state, 7, [&] { return linesOf("find", {folder, "-iname", "needle*"}); });
}

BENCHMARK(searchForText)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(searchForTextWithGrep)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(searchForName)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(searchForNameWithFind)->Unit(benchmark::kMillisecond)->UseRealTime();
