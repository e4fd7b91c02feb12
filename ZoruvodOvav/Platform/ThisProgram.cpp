#include "Platform/ThisProgram.h"

#include "Platform/Failure.h"
#include "Platform/Programs/ChildProgram.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QStandardPaths>
#include <cstdio>
#include <cstdlib>
#include <sys/stat.h>
#include <unistd.h>

static ThisProgram::Facts &held()
{
    static ThisProgram::Facts facts;
    return facts;
}

void ThisProgram::set(const Facts &facts)
{
    held() = facts;
}

const ThisProgram::Facts &ThisProgram::facts()
{
    return held();
}

QString ThisProgram::folderName()
{
    return facts().identifier.isEmpty() ? "harness" : facts().identifier;
}

QString ThisProgram::cacheFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + '/' + folderName();
}

QString ThisProgram::privateFolder()
{
    const QString parent = cacheFolder();
    const QString folder = parent + "/temporary";
    QDir().mkpath(parent);
    // The rights are there from the first moment, so nobody can slip in between.
    ::mkdir(QFile::encodeName(folder).constData(), 0700);
    struct stat there;
    if (::stat(QFile::encodeName(folder).constData(), &there) < 0 || !S_ISDIR(there.st_mode) ||
        ((there.st_mode & 0777) != 0700 && ::chmod(QFile::encodeName(folder).constData(), 0700) < 0))
        throw Failure("The folder for temporary files couldn't be made: " + folder + ".");
    if (::access(QFile::encodeName(folder).constData(), W_OK) < 0) // as after a start by root; two programs could then run at once
        throw Failure("The folder for temporary files can't be written to: " + folder + ".");
    return folder;
}

QString ThisProgram::webFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::AppDataLocation) + "/QtWebEngine"; // the engine's own place
}

QString ThisProgram::resource(const QString &name)
{
    return QCoreApplication::applicationDirPath() + "/Resources/" + name;
}

void ThisProgram::end(int status)
{
    ChildProgram::killAll();
    std::fflush(nullptr);
    std::_Exit(status);
}
