#include "Platform/DataFolder.h"

#include "Platform/Failure.h"
#include "Platform/ThisProgram.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <cstring>
#include <sys/stat.h>
#include <unistd.h>

static QString usual()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/harness";
}

// Skills and servers once lay in the data folder itself.
void DataFolder::takeOver(const QString &folder)
{
    for (const QString &name : {QString("skills"), QString("mcp.json")}) {
        const QString old = folder + '/' + name, wanted = folder + "/extensions/" + name;
        if (!QFileInfo::exists(old) || QFileInfo::exists(wanted))
            continue;
        QDir().mkpath(folder + "/extensions");
        QDir().rename(old, wanted);
    }
}

static QString find()
{
    if (ThisProgram::facts().hasOwnData) {
        const QString place = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation),
                      own = place + '/' + ThisProgram::facts().identifier;
        QDir().mkpath(place);
        // No other user of the computer reads the chats in it. One that is there already stays as it is.
        ::mkdir(QFile::encodeName(own).constData(), 0700);
        return own + "/workspace";
    }
    QString named = qEnvironmentVariable("DOZEVOR_ADID");
    if (named == "~" || named.startsWith("~/"))
        named = QDir::homePath() + named.mid(1);
    const QString folder = named.isEmpty() ? usual() : QDir::cleanPath(QDir::current().absoluteFilePath(named));
    DataFolder::takeOver(folder);
    return folder;
}

const QString &DataFolder::path()
{
    static const QString folder = find();
    return folder;
}

void DataFolder::check(const QString &folder)
{
    for (const auto &[each, rights] : {std::pair(QFileInfo(folder).path(), X_OK), {folder, R_OK | X_OK}}) // the way there is only passed
        if ((QFileInfo::exists(each) || QFileInfo(each).isSymLink()) && ::access(QFile::encodeName(each).constData(), rights) < 0)
            throw Failure("Your chats and files are in " + each + ", which can't be opened: " + std::strerror(errno) + '.');
}

bool DataFolder::isUsual()
{
    return path() == usual();
}
