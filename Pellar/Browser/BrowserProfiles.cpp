/*
 * Ties each workspace to a lasting name for its browser data, held in the preferences, and makes
 * or deletes the folder of that name. Removal forgets the name first and then deletes on a thread
 * of its own, waiting until this process has no file open there.
 */
#include "Browser/BrowserProfiles.h"

#include "Browser/Lists/UUIDText.h"
#include "Platform/Preferences.h"
#include "Platform/Task.h"
#include "Platform/ThisProgram.h"

#include <QDir>
#include <QStandardPaths>
#include <filesystem>

using namespace std::chrono_literals;

static const char key[] = "browserProfiles";

QString BrowserProfiles::name(const QString &workspace)
{
    QVariantMap names = Preferences::shared().value(key).toMap();
    // A missing or unreadable entry reads as empty and is replaced by a new name, which is stored
    // before it is returned.
    if (const QString name = UUIDText::read(names[workspace].toString()); !name.isEmpty())
        return name;
    const QString name = UUIDText::made();
    names[workspace] = name;
    Preferences::shared().set(key, names);
    return name;
}

void BrowserProfiles::makeFolder(const QString &name)
{
    const QString all = ThisProgram::webFolder();
    QDir().mkpath(all + '/' + name);
    for (const QString &folder : {all, all + '/' + name})
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

bool BrowserProfiles::isOpen(const QString &name)
{
    const std::string folder = (ThisProgram::webFolder() + '/' + name).toStdString();
    std::error_code none;
    // Each entry there links to a file this process has open. If the listing fails, the range is
    // empty and the answer is no.
    return std::ranges::any_of(std::filesystem::directory_iterator("/proc/self/fd", none),
        [&](const auto &file) { return std::filesystem::read_symlink(file, none).string().starts_with(folder); });
}

void BrowserProfiles::remove(const QString &workspace)
{
    QVariantMap names = Preferences::shared().value(key).toMap();
    if (!names.contains(workspace))
        return;
    const QString name = UUIDText::read(names.take(workspace).toString());
    // Stored before the deletion starts, so that a workspace asking again gets a new name and not
    // the folder being deleted.
    Preferences::shared().set(key, names);
    if (name.isEmpty())
        return;
    const QString cache = QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/QtWebEngine/";
    // What the engine hasn't written yet would come back.
    std::thread([name, folders = QStringList{ThisProgram::webFolder() + '/' + name, cache + name}] {
        const auto isGone = [&] {
            // A folder that doesn't exist counts as removed, so repeating this does no harm.
            return std::ranges::all_of(folders, [](const QString &folder) { return QDir(folder).removeRecursively(); });
        };
        // While a file is open nothing is deleted; after that it tries every 50 ms until both
        // folders are gone or the minute is over.
        for (const auto end = BootClock::now() + 1min; (isOpen(name) || !isGone()) && BootClock::now() < end;)
            sleepFor(50ms);
        isGone(); // though the engine may still have it open
    }).detach();
}
