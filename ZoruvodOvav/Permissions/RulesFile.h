#pragma once

#include "Permissions/PermissionSettings.h"
#include "Records/Workspace.h"

#include <functional>

// What a file of permission rules holds: a workspace's "permissions.json", or the one that comes with the program.
struct RulesFile {
    std::optional<PermissionMode> mode;
    QStringList allow;
    QStringList ask;
    QStringList askFirst;
    QStringList deny;
    QStringList userOnly;
    QStringList deletes;
    QStringList folders;

    static QString path(const Workspace &workspace) { return workspace.folder + "/permissions.json"; }

    // Empty when there is no such file. Fails when it can't be read or understood.
    static RulesFile read(const QString &path);

    // Changes one thing in the file, which is made when it is missing. One that can't be read is left as it is.
    static void change(const QString &path, const std::function<void(RulesFile &)> &change);

    // The rules that come with the program, with the workspace's own places in them.
    static RulesFile builtIn(const Workspace &workspace, const QStringList &folders);

    // Work folders as absolute paths.
    static QStringList resolved(const QStringList &folders);
};
