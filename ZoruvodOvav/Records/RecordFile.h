#pragma once

#include "Formats/Frontmatter.h"
#include "Formats/PathPattern.h"
#include "Platform/Failure.h"
#include "Platform/JsonName.h"

#include <QFileInfo>
#include <algorithm>

// What all kinds of records have in common: each is a folder, named by its handle, with one Markdown file that begins with its
// settings.
namespace RecordFile {

// Nothing when the file can't be read or doesn't begin with settings.
std::optional<Frontmatter> read(const QString &file);

// A setting as a list: a single text is one item.
QStringList lines(const Frontmatter &record, const QString &key);

// The comment that stands in a new record where its text will go.
QStringList hint(const QStringList &lines);

// Keeps a record that can't be understood under another name beside it, so that a new one can take its place.
void setAside(const QString &file);

// What a JSON file beside the record holds; null when it can't be read.
Json json(const QString &file);

// The text below the settings as it counts: without HTML comments, which only tell what could stand there.
QString withoutComments(const QString &body);

// The visible folders in `folder` that hold a file of this name, sorted by their own names. None when it can't be listed.
QStringList folders(const QString &folder, const QString &file);

// When the folder of each record was made, by its handle: one that was made anew is another record. A record that can't be read is there
// all the same. Nothing when it can't be told which there are.
using Births = QMap<QString, QDateTime>;
std::optional<Births> births(const QString &folder);

// The handle that a new record gets by its name. A name that has letters or numbers, but none that a handle can begin with ("研究",
// "2025"), gives `otherwise`, with a number when that is taken. One without any gives none.
QString handleFor(const QString &name, const QString &otherwise, const QStringList &taken = {});

// Makes a folder of its own for a new record, named by the handle: "plans", "plans-2", "plans-3" …
QString newFolder(const QString &handle, const QString &folder);

// What follows takes the function that reads the folder of one record, and throws a `Failure` for one that can't be read.

// All records of a folder. Each that can't be read adds a sentence to the problems.
template <class Record>
QList<Record> all(const QString &folder, const QString &file, Record read(const QString &), QStringList &problems)
{
    QList<Record> records;
    for (const QString &path : folders(folder, file)) {
        try {
            records.append(read(path));
        } catch (const Failure &problem) {
            problems.append(problem.message());
        }
    }
    return records;
}

// All records of several folders, by name. Those of an earlier folder hide those of a later one, which adds a sentence too.
template <class Record, class Source>
QList<Record> all(
    const QList<std::pair<Source, QString>> &places, const QString &file, Record read(const QString &, Source), QStringList &problems)
{
    QList<Record> records;
    for (const auto &[source, place] : places) {
        for (const QString &path : folders(place, file)) {
            try {
                const Record record = read(path, source);
                if (const auto first = std::ranges::find(records, record.name, &Record::name); first != records.end())
                    throw Failure(record.name + " in " + PathPattern::abbreviated(path) + " is hidden by the one in " +
                        PathPattern::abbreviated(first->folder) + '.');
                records.append(record);
            } catch (const Failure &problem) {
                problems.append(problem.message());
            }
        }
    }
    return records;
}

// The one with this handle, if it can be read.
template <class Record>
std::optional<Record> named(const QString &handle, const QString &folder, Record read(const QString &))
{
    if (handle.contains('/'))
        return {};
    try {
        return read(folder + '/' + handle);
    } catch (const Failure &) {
        return {};
    }
}

// The record as its file has it now: others may have changed it since the caller read it.
template <class Record>
Record current(const Record &record, Record read(const QString &))
{
    try {
        return read(QFileInfo(record.file).path());
    } catch (const Failure &) {
        return record;
    }
}

// The handle that somebody named: "@Ada" means "ada".
QString handleIn(const QString &text);

}
