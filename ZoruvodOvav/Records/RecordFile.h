#pragma once

#include "Formats/Frontmatter.h"

// What all kinds of records have in common: each is a folder, named by its handle, with one Markdown file that begins with its
// settings.
namespace RecordFile {

// Nothing when the file can't be read or doesn't begin with settings.
std::optional<Frontmatter> read(const QString &file);

// The text below the settings as it counts: without HTML comments, which only tell what could stand there.
QString withoutComments(const QString &body);

// The visible folders in `folder` that hold a file of this name, sorted by their own names. None when it can't be listed.
QStringList folders(const QString &folder, const QString &file);

// The handle that somebody named: "@Ada" means "ada".
QString handleIn(const QString &text);

}
