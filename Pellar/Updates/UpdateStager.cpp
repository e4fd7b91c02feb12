#include "Updates/UpdateStager.h"

#include "Formats/Archive.h"
#include "PellarUpdater/BundleSignature.h"
#include "PellarUpdater/UpdateValidator.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QDir>

static constexpr qint64 mostUnpacked = 4'000'000'000; // bytes; the program has some hundred million

static bool isSign(char32_t letter)
{
    const QChar::Category category = QChar::category(letter);
    return category != QChar::Other_Control && category != QChar::Other_Format;
}

bool UpdateStager::isSafe(const QByteArray &entry)
{
    return entry.startsWith(QByteArray(AppBundle::name) + '/') && !entry.split('/').contains("..") && !entry.contains('\\') &&
        entry.isValidUtf8() && std::ranges::all_of(QString::fromUtf8(entry).toUcs4(), isSign);
}

static void checkEntries(const QString &archive)
{
    QList<Archive::Entry> entries;
    try {
        entries = Archive::entries(archive);
    } catch (const Failure &) {
        throw Failure("The download isn't a ZIP archive that can be read.");
    }
    for (const Archive::Entry &entry : entries) {
        if (!UpdateStager::isSafe(entry.name))
            throw Failure("The download has a name in it that isn't safe: " + QString::fromUtf8(entry.name));
        if (entry.isLink)
            throw Failure("The update has a link that's absolute, broken or leads outside it.");
    }
}

void UpdateStager::stage(const QString &archive, const UpdateManifest &manifest, qint64 installedBuild, const UpdateStateDirectory &state)
{
    if (manifest.sha256.size() != 64 || manifest.sha256.toLower().toLatin1() != BundleSignature::digest(archive))
        throw Failure("The download isn't the file its manifest names (its SHA-256 differs).");
    checkEntries(archive);
    struct Scratch {
        const QString path;
        ~Scratch() { QDir(path).removeRecursively(); }
    } const scratch{state.scratch("extract")};
    Archive::unpack(archive, scratch.path, mostUnpacked);
    const AppBundle bundle{scratch.path + '/' + AppBundle::name};
    UpdateValidator::validate(bundle, manifest, installedBuild);
    UpdateValidator::checkStart(bundle);
    state.commitStagedUpdate(scratch.path, manifest);
}
