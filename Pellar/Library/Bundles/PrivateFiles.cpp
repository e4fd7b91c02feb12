#include "Library/Bundles/PrivateFiles.h"

#include "Formats/SparedFiles.h"
#include "Knowledge/KnowledgeChanges.h"
#include "Platform/Files.h"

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

// Gives the folders that tell of changes: those with bundles, and in each bundle those with ignored files and git's own.
static QStringList lookThrough(const QSet<QString> &changed)
{
    QStringList places{Knowledge::folder()}, folders;
    for (const Project &project : Projects::discover().projects)
        places.append(Knowledge::folder(project));
    for (const QString &place : places) {
        folders.append(place);
        for (const KnowledgeBundle &bundle : Knowledge::bundles(place)) {
            const auto isIn = [&](const QString &folder) { return folder == place || Files::isAtOrIn(folder, bundle.folder); };
            if (changed.isEmpty() || std::ranges::any_of(changed, isIn))
                Knowledge::spareIgnored(bundle);
            folders += Git::foldersOfSpares(bundle.folder) + QStringList{bundle.folder + "/.git"};
        }
    }
    return folders;
}

void PrivateFiles::look()
{
    const auto look = [changed = std::exchange(changed_, {})] { return lookThrough(changed); };
    looks_.start([workspace = workspace_, look] { return Workspaces::within(workspace, look); },
        [this](std::future<QStringList> folders) { folders_.addPaths(folders.get()); });
}
