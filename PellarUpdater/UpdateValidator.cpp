#include "PellarUpdater/UpdateValidator.h"

#include "PellarUpdater/BundleSignature.h"
#include "PellarUpdater/UpdatePolicy.h"
#include "Platform/Programs/Programs.h"
#include "Platform/Wording.h"

#include <QDirIterator>
#include <gnu/libc-version.h>

using namespace std::chrono_literals;

void UpdateValidator::checkMinimumOS(const UpdateManifest &manifest)
{
    const std::optional<QVersionNumber> needed = manifest.minimumOSVersion();
    if (!needed || QVersionNumber::fromString(gnu_get_libc_version()).normalized() < *needed)
        throw Failure(QString("The update needs a newer system (glibc %1).").arg(manifest.minimumOS));
}

// A build has none at all, wherever it may lead.
static void checkLinks(const AppBundle &bundle)
{
    if (!QFileInfo(bundle.path).isDir())
        throw Failure("The update's files can't be looked through.");
    QDirIterator items(bundle.path, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    bool hasLink = QFileInfo(bundle.path).isSymLink();
    while (!hasLink && items.hasNext()) {
        items.next();
        hasLink = items.fileInfo().isSymLink();
    }
    if (hasLink)
        throw Failure("The update has a link that's absolute, broken or leads outside it.");
}

static void checkInfoPlist(const AppBundle &bundle, const UpdateManifest &manifest)
{
    const AppBundle::Info info = bundle.readInfo();
    if (info.identifier != UpdatePolicy::current().identifier || info.buildString != QString::number(manifest.build) ||
        info.version != manifest.version)
        throw Failure("The update's bundle identifier, version or build isn't what its manifest says.");
}

static void checkExecutables(const AppBundle &bundle)
{
    for (const QString &program : {bundle.executable(), bundle.helper()})
        if (const QFileInfo file(program); !file.isFile() || !file.isExecutable())
            throw Failure("The update is missing its app or its helper.");
}

static void checkSignature(const AppBundle &bundle)
{
    bool isSound = false;
    try {
        isSound = BundleSignature::isSound(bundle, UpdatePolicy::current().publicKey);
    } catch (const Failure &failure) {
        qWarning("%s", qPrintable(failure.message()));
        throw Failure("The update's signature can't be looked at.");
    }
    if (!isSound)
        throw Failure("The update's signature isn't sound, or isn't the developer's own.");
}

void UpdateValidator::validate(const AppBundle &bundle, const UpdateManifest &manifest, qint64 installedBuild)
{
    if (UpdatePolicy::current().feed.isEmpty())
        throw Failure("This build cannot install updates.");
    if (installedBuild >= manifest.build)
        throw Failure("The update isn't newer than the build that's installed.");
    checkMinimumOS(manifest);
    checkLinks(bundle);
    checkInfoPlist(bundle, manifest);
    checkExecutables(bundle);
    checkSignature(bundle);
}

bool UpdateValidator::canStart(const QString &program)
{
    ProgramResult result;
    try {
        result = Programs::run({.program = program,
                                   .arguments = {"--check"},
                                   .environment = {{"LD_BIND_NOW", "1"}, {"QT_QPA_PLATFORM", "offscreen"}},
                                   .mergesErrors = true},
            {.time = 30s, .output = 10'000});
    } catch (const Failure &failure) {
        result.output = failure.message().toUtf8();
    }
    if (!result.succeeded())
        qWarning("%s", result.output.constData());
    return result.succeeded();
}

void UpdateValidator::checkStart(const AppBundle &bundle)
{
    if (!canStart(bundle.executable()))
        throw CantStart("The update doesn't start on this " MACHINE ".");
}
