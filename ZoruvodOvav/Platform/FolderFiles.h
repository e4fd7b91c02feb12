#pragma once

#include "Platform/Files.h"

#include <QList>

struct stat;

namespace Files {

// One of a folder's own files, or a link to a file.
struct InFolder {
    QString name;
    Stamp stamp;
};

// Those whose names end so, in the order of their names. None for a folder that can't be read. For folders with very many files that are
// looked through again and again: QDir and a look at each by its whole path take much longer.
QList<InFolder> ending(const QString &end, const QString &folder);

Stamp stampOf(const struct stat &facts);

}
