#pragma once

#include <QStringList>

// How many lines of a record were said, and not left by tools. Its files only grow: each line is looked at once in the program's life.
namespace SaidLines {

// Among the last `count` lines of these files, the oldest first.
qint64 among(qint64 count, const QStringList &files);

}
