/*
 * Times the signature check of an app bundle beside sha256sum run over the same files. Both work
 * on one copy of the program, made at the first call and shared from then on. The check may take
 * one and a half times as long.
 */
#include "Pairs.h"
#include "PellarUpdater/BundleSignature.h"
#include "Platform/Files.h"
#include "Platform/Programs/Programs.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// As large as the program: its own file and the resources beside it.
static const AppBundle &bundle()
{
    // Declared before the bundle that lies in it, so it is there first and is removed last, when
    // the program ends.
    static const QTemporaryDir folder;
    static const AppBundle bundle = [] {
        const AppBundle made{folder.filePath(AppBundle::name)};
        const QString programs = QCoreApplication::applicationDirPath();
        QDir().mkpath(made.path + "/Contents/MacOS");
        Files::copy(programs + "/pellar", made.executable());
        // The canonical path follows a link to the folder it stands for, so that the files
        // themselves are copied.
        Files::copy(QFileInfo(programs + "/Resources").canonicalFilePath(), made.path + "/Contents/MacOS/Resources");
        return made;
    }();
    return bundle;
}

static void signatureCheck(benchmark::State &state)
{
    // Makes the copy now, or the first iteration would include it.
    bundle();
    for (auto _ : state)
        benchmark::DoNotOptimize(BundleSignature::isSound(bundle(), QByteArray(32, '\1')));
}
BENCHMARK(signatureCheck)->Unit(benchmark::kMillisecond)->UseRealTime();

static void signatureCheckBySha256sum(benchmark::State &state)
{
    bundle();
    for (auto _ : state)
        Programs::run({.program = "bash", .arguments = {"-c", "find . -type f -print0 | xargs -0 sha256sum"}, .folder = bundle().path});
}
// Real time, as the hashing happens in other processes, whose work this one's processor time
// doesn't show.
BENCHMARK(signatureCheckBySha256sum)->Unit(benchmark::kMillisecond)->UseRealTime();
static const Pair checking(
    "Checking an update's signature, to sha256sum over its files", "signatureCheck", "signatureCheckBySha256sum", 1.5);
