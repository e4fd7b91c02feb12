#pragma once

#include "Formats/PathPattern.h"
#include "Permissions/ApprovalRequest.h"
#include "Platform/Programs/Sandbox.h"
#include "Records/Workspace.h"

// The folders in which an agent's plain file work needs nobody's approval. Made for one tool call; all paths are absolute, with
// every link in them followed.
struct HomeGround {
    QStringList folders{};
    QStringList writable{}; // where files may be changed: these folders or some in them
    QStringList hidden{}; // places in them that nobody may look into
    QStringList free{}; // where an agent may copy whole folders, and delete and move what agents made
    QList<PathPattern> kept{}; // what the rules hold back
    QList<PathPattern> unchanged{}; // what they hold back from changes alone
    std::optional<WorkspaceFence> fence{};
    QStringList appFolders{}; // `folders` without the session's own

    // Whether the request holds nothing but plain file commands that stay here. `folder` is where it runs. In doubt it doesn't.
    bool keeps(const PermissionRequest &request, const QString &folder) const { return sandbox(request, folder).has_value(); }
    // What such a request reaches while it runs; nothing when it doesn't stay here.
    std::optional<Sandbox> sandbox(const PermissionRequest &request, const QString &folder) const;

    // The texts of the actions that delete only what agents made.
    QSet<QString> ownDeletes(const PermissionRequest &request, const QString &folder) const;

    // The files that a command line may write over, wherever they lie, as far as its words tell.
    static QStringList replaced(const PermissionRequest &request, const QString &folder);
    // The files and folders that it deletes by their names.
    static QStringList deleted(const PermissionRequest &request, const QString &folder);
    // The files that are lost though the line doesn't name them: whoever reads it can't tell which ones.
    static QStringList deletedUnnamed(const PermissionRequest &request, const QString &folder);

    // In bytes. What agents didn't make is kept before a command writes over it unasked; a larger file is asked about.
    static constexpr qint64 largestKept = 250'000'000;
};
