#pragma once

#include "Providers/ToolStep.h"
#include "Sessions/Live/LiveItem.h"

#include <QtQml/qqmlregistration.h>

namespace MadeFileKind {
Q_NAMESPACE
QML_ELEMENT

enum Value { Picture, Video, Sound, Document };
Q_ENUM_NS(Value)

Value of(const QString &path);

}

// By which the page of all that a chat made can be narrowed.
namespace MadeShelf {
Q_NAMESPACE
QML_ELEMENT

enum Value { All, Images, Video, Documents, Music, Miscellaneous };
Q_ENUM_NS(Value)

}

// A file that an agent made, as one step left it.
struct MadeFile {
    Q_GADGET
    FIELD(QString, path) // where it was made, with every link followed
    FIELD(MadeFileKind::Value, kind)
    FIELD(QString, copy) // what holds its content when the file doesn't any more; else empty
    FIELD(int, version) // which make of this file it is, from 1; 0 for a file that was made once
    FIELD(int, versions)
    Q_PROPERTY(QString name READ name)
    Q_PROPERTY(QString content READ content)
    Q_PROPERTY(QString versionWords READ versionWords)
public:
    // Its own name, also where a copy is shown.
    QString name() const { return path.section('/', -1); }
    // The file to look at, to play and to copy.
    QString content() const { return copy.isEmpty() ? path : copy; }
    // "Version 2 of 3", or empty
    QString versionWords() const;
    bool operator==(const MadeFile &) const = default;
};

// A file and the step that made it.
struct MadeByStep {
    Q_GADGET
    FIELD(int, id) // the step's entry; for steps from the log, its place among them
    FIELD(MadeFile, file)
    FIELD(QString, tool) // its label
    FIELD(QDateTime, at)
    FIELD(QString, speaker)
public:
    MadeShelf::Value shelf() const;
    bool isFound = false; // the step didn't name it: it was noticed because it had changed
    bool isWrittenOver = false; // the step found it so, as somebody else had left it
    bool operator==(const MadeByStep &) const = default;
};

// Which files steps made. These ask the disk about each: never on the main thread.
namespace MadeFiles {

// Nothing when there is no such file. `folder` is where a path begins that isn't whole.
std::optional<MadeFile> at(const QString &path, const QString &folder = {});
// The picture, film or sound that a step's summary names.
std::optional<MadeFile> named(const QString &summary);

// By the entries that made them. What a file was before it was made again is shown from the copy that was kept.
using ByEntry = QMap<int, QList<MadeByStep>>;
ByEntry byEntry(const QList<LiveItem> &entries, const QString &folder);
// The same without what isn't worth showing by itself.
ByEntry shown(const QList<LiveItem> &entries, const QString &folder);

// What the other steps only name: a picture, a film or a sound each.
QMap<int, MadeFile> named(const QList<LiveItem> &entries);

// Each file once, as it was made last, the newest first.
QList<MadeByStep> latest(const QList<LiveItem> &entries, const QString &folder);
// Each file once, in the order of the steps.
QList<MadeByStep> made(const QList<ToolStep> &steps);
// The same with those that are gone.
QList<MadeByStep> everMade(const QList<ToolStep> &steps);

// What stands under a made file: "Image · 1024 × 1024", "Document · PDF". Without a file, what the tool said of it.
QString caption(const QString &tool, const QString &summary, const std::optional<MadeFile> &file);

// A document that says something to people: no notes of an agent's own.
bool isForPeople(const QString &document);
bool isWorkingNote(const QString &path);

// Puts a copy there. What stood there before stays until the copy is whole. A folder replaces nothing.
void save(const QString &file, const QString &destination);

}
