#include "Platform/UnfinishedFile.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QFileInfo>
#include <cstdio>

static const QString mark = ".unfinished-";

UnfinishedFile::UnfinishedFile(const QString &place) :
    place_(place), path_(QFileInfo(place).path() + '/' + mark + QFileInfo(place).fileName())
{
    Files::makeFolder(QFileInfo(place).path());
}

UnfinishedFile::~UnfinishedFile()
{
    QFile::remove(path_);
}

void UnfinishedFile::finish()
{
    if (std::rename(QFile::encodeName(path_).constData(), QFile::encodeName(place_).constData()) < 0)
        throw Failure(QFileInfo(place_).fileName() + " couldn't be put in its place: " + qt_error_string() + '.');
}

bool UnfinishedFile::isOne(const QString &name)
{
    return name.startsWith(mark);
}
