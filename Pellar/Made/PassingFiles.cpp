#include "Made/PassingFiles.h"

#include "Made/MadeFile.h"
#include "Made/Previews/PageShots.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/ThisProgram.h"

#include <QDirIterator>

static QString copies()
{
    return ThisProgram::privateFolder() + "/Versions";
}

QString PassingFiles::lent(const QString &content, const QString &name)
{
    const QFileInfo original(content);
    if (!original.exists())
        throw Failure("“" + (name.isEmpty() ? original.fileName() : name) + "” isn't there any more.");
    if (name.isEmpty() || original.fileName() == name)
        return content;
    const QString folder = copies() + '/' + PageShots::name(content, original.lastModified()).section('.', 0, 0);
    for (int number = 1;; ++number) {
        const QString place = folder + '/' + QString::number(number), file = place + '/' + name;
        const QFileInfo there(file);
        if (there.exists() && there.size() == original.size() && there.lastModified() == original.lastModified())
            return file;
        if (there.exists())
            continue;
        Files::makeFolder(place);
        MadeFiles::save(content, file);
        QFile copy(file);
        if (copy.open(QIODevice::ReadWrite))
            copy.setFileTime(original.lastModified(), QFileDevice::FileModificationTime);
        return file;
    }
}

static bool isForgotten(const QFileInfo &file, const QDateTime &now)
{
    return std::max({file.lastRead(), file.lastModified(), file.birthTime()}).daysTo(now) > 30;
}

// A copy has the time of its original, and so seems to be older than it is, until somebody writes into it.
static bool isAsLent(const QFileInfo &copy)
{
    return copy.birthTime().isValid() && copy.lastModified() < copy.birthTime();
}

void PassingFiles::clear(const QDateTime &now)
{
    for (const char *pictures : {"/Previews", "/PageShots"}) {
        QDirIterator walk(ThisProgram::cacheFolder() + pictures, QDir::Files);
        while (walk.hasNext())
            if (const QString picture = walk.next(); isForgotten(walk.fileInfo(), now))
                QFile::remove(picture);
    }
    QStringList folders;
    QDirIterator walk(copies(), QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (walk.hasNext()) {
        const QString path = walk.next();
        if (walk.fileInfo().isDir())
            folders.prepend(path);
        else if (isForgotten(walk.fileInfo(), now) && isAsLent(walk.fileInfo()))
            QFile::remove(path);
    }
    for (const QString &folder : folders) // the inner ones first, and only if they are empty
        QDir().rmdir(folder);
}
