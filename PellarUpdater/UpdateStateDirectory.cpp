#include "PellarUpdater/UpdateStateDirectory.h"

#include "PellarUpdater/Disk.h"
#include "PellarUpdater/InstallLock.h"
#include "PellarUpdater/UpdatePolicy.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Trouble.h"

#include <QCryptographicHash>
#include <QDir>
#include <QStandardPaths>
#include <QUuid>
#include <cerrno>
#include <cstring>
#include <sys/stat.h>

UpdateStateDirectory UpdateStateDirectory::of(const AppBundle &app)
{
    const QByteArray place = QCryptographicHash::hash(QDir::cleanPath(app.path).toUtf8(), QCryptographicHash::Sha256);
    return {QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + '/' + UpdatePolicy::current().identifier + "/Updater/" +
        QString::fromLatin1(place.first(12).toHex())};
}

static void makeOwnFolder(const QString &path)
{
    if (QFileInfo(path).isDir())
        return;
    makeOwnFolder(QFileInfo(path).path());
    if (::mkdir(QFile::encodeName(path).constData(), 0700) < 0 && errno != EEXIST)
        throw Failure(QString("“%1” couldn't be made: %2.").arg(path, QString::fromLocal8Bit(std::strerror(errno))));
}

UpdateStateDirectory UpdateStateDirectory::make(const AppBundle &app)
{
    const UpdateStateDirectory state = of(app);
    makeOwnFolder(state.path);
    return state;
}

QString UpdateStateDirectory::scratch(const QString &prefix) const
{
    return path + '/' + prefix + '-' + QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}

std::optional<UpdateManifest> UpdateStateDirectory::stagedUpdate(qint64 thanBuild) const
{
    try {
        const UpdateManifest manifest = UpdateManifest::load(pendingManifest());
        if (manifest.build > thanBuild && QFileInfo(stagedBundle().path).isDir())
            return manifest;
    } catch (const Failure &) {
        // What can't be read isn't there.
    }
    return {};
}

void UpdateStateDirectory::commitStagedUpdate(const QString &folder, const UpdateManifest &manifest) const
{
    clearStagedUpdate();
    if (!QDir().rename(folder, stagedFolder()))
        throw Failure("The update couldn't be moved to where it waits.");
    Disk::sync(path);
    manifest.write(pendingManifest());
}

void UpdateStateDirectory::clearStagedUpdate() const
{
    QFile::remove(pendingManifest());
    QDir(stagedFolder()).removeRecursively();
}

void UpdateStateDirectory::keepPrevious(const AppBundle &replaced) const
{
    const AppBundle previous = previousBundle();
    QDir(previous.path).removeRecursively();
    if (std::rename(QFile::encodeName(replaced.path).constData(), QFile::encodeName(previous.path).constData()) == 0)
        return;
    Files::copy(replaced.path, previous.path); // to another disk
    QFile::remove(replaced.infoPlist()); // without it, nobody takes the rest for a program, should this end here
    QDir(replaced.path).removeRecursively();
}

std::optional<QString> UpdateStateDirectory::readResult() const
{
    return Files::textIfReadable(result());
}

// Neither of these is worth a failure.
static void writeIfPossible(const QString &file, const QByteArray &text)
{
    if (const QString trouble = troubleWith([&] { Files::write(file, text); }); !trouble.isEmpty())
        qWarning("%s", qPrintable(trouble));
}

void UpdateStateDirectory::writeResult(const QString &text) const
{
    writeIfPossible(result(), text.toUtf8());
}

std::optional<QDateTime> UpdateStateDirectory::lastCheckDate() const
{
    const QString text = Files::textIfReadable(lastCheck()).value_or("");
    bool isNumber = false;
    const double seconds = text.toDouble(&isNumber);
    return isNumber && text == text.trimmed() ? std::optional(QDateTime::fromMSecsSinceEpoch(qint64(seconds * 1000))) : std::nullopt;
}

void UpdateStateDirectory::recordCheck(const QDateTime &at) const
{
    writeIfPossible(lastCheck(), QByteArray::number(at.toMSecsSinceEpoch() / 1000.0, 'f', 3));
}

void UpdateStateDirectory::tidy(const AppBundle &app, qint64 runningBuild) const
{
    const InstallLock lock(installLock());
    if (!lock.isHeld())
        return;
    const auto left = [](const QString &folder, const QStringList &names) {
        return QDir(folder).entryInfoList(names, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
    };
    for (const QFileInfo &item : left(path, {"download-*", "extract-*", "PellarUpdater-*"}))
        item.isDir() ? QDir(item.filePath()).removeRecursively() : QFile::remove(item.filePath());
    if (!QFile::exists(pendingManifest()))
        clearStagedUpdate();
    for (const QFileInfo &item : left(app.parentFolder(), {".Pellar-update-*.app"})) {
        const AppBundle bundle{item.filePath()};
        std::optional<qint64> build;
        troubleWith([&] { build = bundle.readInfo().build(); });
        if (!build || *build >= runningBuild)
            QDir(bundle.path).removeRecursively();
        else if (const QString trouble = troubleWith([&] { keepPrevious(bundle); }); !trouble.isEmpty())
            qWarning("%s", qPrintable(trouble));
    }
}
