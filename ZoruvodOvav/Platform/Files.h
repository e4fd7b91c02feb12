#pragma once

#include <QByteArray>
#include <QFileDevice>
#include <QString>
#include <optional>

// Files as wholes. Paths are absolute texts without a "/" at their end. Each operation that fails throws a `Failure` with the
// system's reason.
namespace Files {

// Nothing when there is no such file. Fails when it is there but can't be read, isn't a regular file or is larger than `most`.
std::optional<QByteArray> read(const QString &path, qint64 most = 1LL << 31);

// The same as UTF-8 text; a file that isn't UTF-8 fails.
std::optional<QString> readText(const QString &path, qint64 most = 1LL << 31);

// A file that has to be there; a missing one fails too.
QByteArray existing(const QString &path);
QString existingText(const QString &path);

// The text of a file, or nothing for whatever reason. For readers that pass over what they can't read.
std::optional<QString> textIfReadable(const QString &path);

// A complete new file takes the old one's place and keeps its mode and what is noted with it, as tags are; a new file gets `mode` before
// its first byte.
void write(const QString &path, const QByteArray &contents, std::optional<QFileDevice::Permissions> mode = {});

// The line, with a line end behind it, in one write: several writers never mix their lines. A last line that was cut off, by a full disk
// perhaps, stays by itself. Makes the file, not its folder.
void append(const QString &path, const QByteArray &line);

// With the folders above it, except that of a workspace: once deleted it stays deleted, whatever still works in it.
void makeFolder(const QString &path);

// A file, or a folder with all that it holds. A folder that is there already takes up the other's contents.
void copy(const QString &from, const QString &to);

// Moves to the user's Trash, from where it can be put back. Never erases instead.
void trash(const QString &path);

// What tells one state of a file from another: a change of its content always changes it. Absent when there is no file.
struct Stamp {
    quint64 device = 0;
    quint64 inode = 0;
    qint64 size = 0;
    qint64 modified = 0; // nanoseconds
    QByteArray text() const;
    bool operator==(const Stamp &) const = default;
};
std::optional<Stamp> stamp(const QString &path);

// The path with every link in it followed, also when its last parts don't exist yet. As for the system, ".." behind a link is the
// folder around the place that the link leads to.
QString resolved(const QString &path);

// Whether a path is the folder or lies in it. Both are taken as they come.
bool isAtOrIn(const QString &path, const QString &folder);

// A new name beside what is there: "a.md", "a 2.md", "a 3.md" …
QString freeName(const QString &folder, const QString &name);

}
