#pragma once

#include <QStringList>

// What all kinds of records have in common: each is a folder with one Markdown file, which begins with its settings.
namespace RecordFile {

// The text below the settings as it counts: without HTML comments, which only tell what could stand there.
QString withoutComments(const QString &body);

// The visible folders in `folder` that hold a file of this name, sorted by their own names. None when it can't be listed.
QStringList folders(const QString &folder, const QString &file);

}
