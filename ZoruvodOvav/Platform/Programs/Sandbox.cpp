#include "Platform/Programs/Sandbox.h"

#include "Platform/Files.h"
#include "Platform/Programs/Programs.h"

#include <QDir>
#include <QFileInfo>

using Places = QMap<QString, Sandbox::Access>;

// What holds for a place that isn't named itself.
static Sandbox::Access around(const QString &path, const Places &places)
{
    Sandbox::Access access = Sandbox::Access::None;
    for (const auto &[place, own] : places.asKeyValueRange()) // a folder comes before what it holds
        if (place != path && Files::isAtOrIn(path, place))
            access = own;
    return access;
}

static QStringList system()
{
    QStringList words{"--ro-bind", "/usr", "/usr", "--ro-bind", "/etc", "/etc"};
    for (const QString name : {"/bin", "/lib", "/lib32", "/lib64", "/libx32", "/sbin"}) {
        const QFileInfo folder(name);
        if (folder.isSymLink())
            words += {"--symlink", folder.symLinkTarget(), name};
        else if (folder.exists())
            words += {"--ro-bind", name, name};
    }
    return words + QStringList{"--dev", "/dev", "--tmpfs", "/tmp"};
}

// `bwrap` with all that the line reaches. Process numbers stay shared, or what a line leaves in the background would die with it.
static QStringList wrapped(const Sandbox &sandbox, const QString &folder)
{
    QStringList words{"bwrap", "--unshare-user", "--unshare-net", "--unshare-ipc", "--cap-drop", "ALL"}, empty{"/"};
    words += system();
    for (const auto &[path, target] : sandbox.links.asKeyValueRange())
        if (around(path, sandbox.places) == Sandbox::Access::None && !Files::isAtOrIn(path, "/usr") && !Files::isAtOrIn(path, "/etc"))
            words += {"--symlink", target, path};
    for (const auto &[path, access] : sandbox.places.asKeyValueRange()) {
        const Sandbox::Access outer = around(path, sandbox.places);
        // A folder with a mount of its own can't be moved, and one in the place of what isn't there would stay on the disk.
        if (access == outer || (access == Sandbox::Access::Reading && outer == Sandbox::Access::Writing) || !QFileInfo::exists(path))
            continue;
        if (access != Sandbox::Access::None) {
            words += {access == Sandbox::Access::Writing ? "--bind" : "--ro-bind", path, path};
        } else if (QFileInfo(path).isDir()) {
            words += {"--tmpfs", path};
            empty += path;
        } else {
            words += {"--ro-bind", "/dev/null", path};
        }
    }
    for (const QString &path : empty)
        words += {"--remount-ro", path};
    return words + QStringList{"--chdir", Files::resolved(folder)};
}

// Tried anew only for another part of the disk: most lines of a session get the same.
static bool works(const ProgramCommand &attempt)
{
    static std::mutex mutex;
    static QStringList known; // the arguments of the last attempt that succeeded
    {
        const std::lock_guard lock(mutex);
        if (known == attempt.arguments)
            return true;
    }
    if (!Programs::run(attempt).succeeded())
        return false;
    const std::lock_guard lock(mutex);
    known = attempt.arguments;
    return true;
}

ProgramCommand Sandbox::command(const QString &line, const QString &folder) const
{
    QStringList words{"-i", "PATH=/usr/bin:/bin", "HOME=" + QDir::homePath()};
    for (const char *name : {"LANG", "LANGUAGE", "LC_ALL", "LC_CTYPE", "LC_COLLATE", "LC_MESSAGES", "LC_NUMERIC", "LC_TIME", "TZ"})
        if (qEnvironmentVariableIsSet(name))
            words += QString(name) + '=' + qEnvironmentVariable(name);
    const auto shell = [&](const QStringList &wrapping, const QString &line) {
        return ProgramCommand{
            .program = "/usr/bin/env", .arguments = words + wrapping + QStringList{"/bin/bash", "-p", "-c", line}, .folder = folder};
    };
    const QStringList wrapping = wrapped(*this, folder);
    return shell(works(shell(wrapping, "true")) ? wrapping : QStringList(), line);
}
