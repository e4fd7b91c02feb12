#include "Library/Bundles/PrivateFiles.h"

#include "Formats/SparedFiles.h"
#include "Knowledge/KnowledgeChanges.h"
#include "Platform/Files.h"

#include <QFileInfo>
#include <algorithm>

PrivateFiles::PrivateFiles(const Workspace &workspace) : workspace_(workspace)
{
    changing_.setSingleShot(true);
    changing_.setInterval(100);
    connect(&changing_, &QTimer::timeout, this, &PrivateFiles::look);
    connect(&folders_, &QFileSystemWatcher::directoryChanged, this, [this](const QString &folder) {
        changed_.insert(folder);
        changing_.start();
    });
    changing_.start();
}

// Gives the folders that tell of changes: those with bundles or where one may come, and in each bundle those with ignored files and git's
// own.
static QStringList lookThrough(const QSet<QString> &changed)
{
    QStringList places{Knowledge::folder()}, folders{Projects::folder()};
    for (const Project &project : Projects::discover().projects)
        places.append(Knowledge::folder(project));
    for (const QString &place : places) {
        folders.append(QFileInfo::exists(place) ? place : place.section('/', 0, -2));
        for (const KnowledgeBundle &bundle : Knowledge::bundles(place)) {
            const QString git = bundle.folder + "/.git"; // each snapshot changes it many times
            const auto isIn = [&](const QString &folder) {
                return folder == place || (folder != git && Files::isAtOrIn(folder, bundle.folder));
            };
            if (changed.isEmpty() || std::ranges::any_of(changed, isIn))
                Knowledge::spareIgnored(bundle);
            else if (changed.contains(git))
                Knowledge::putBackIgnored(bundle);
            folders += Git::foldersOfSpares(bundle.folder) + QStringList{bundle.folder, git};
        }
    }
    return folders;
}

void PrivateFiles::look()
{
    if (std::exchange(isLooking_, true))
        return; // the next look begins when this one has ended
    const auto look = [changed = std::exchange(changed_, {})] { return lookThrough(changed); };
    look_ = Errand([workspace = workspace_, look] { return Workspaces::within(workspace, look); },
        [this](std::future<QStringList> telling) {
            const QStringList wanted = telling.get(), before = folders_.directories();
            for (const QString &folder : before)
                if (!wanted.contains(folder))
                    folders_.removePath(folder);
            folders_.addPaths(wanted);
            for (const QString &folder : folders_.directories())
                if (!before.contains(folder)) // somebody may have saved there meanwhile
                    changed_.insert(folder);
            isLooking_ = false;
            if (!changed_.isEmpty())
                changing_.start();
        });
}
