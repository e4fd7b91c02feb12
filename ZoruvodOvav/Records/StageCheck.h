#pragma once

#include "Platform/JsonName.h"

#include <QStringList>

// What decides whether a stage of a creation is done, as one line of its blueprint says it: "words notes.md 300".
struct StageCheck {
    QString kind{}; // the first word
    QStringList paths{}; // the files and folders that it is about, inside the creation's folder, in the order of the line
    QStringList names{}; // the keys that a JSON file has, or the headings of a text
    qint64 minimum = 0; // of words
    QString list{}; // keys, joined with dots
    QString field{};
    QString command{}; // what it runs
    QString option{}; // the word that asks for more, or empty
    bool operator==(const StageCheck &) const = default;
};

namespace StageChecks {

// Fails with what is wrong with the line, without a full stop.
StageCheck parse(const QString &line);

// What a check demands, as a part of a sentence.
QString summary(const StageCheck &check);

// Whether it runs something that an agent wrote: the user is asked about that before.
bool runsSomething(const StageCheck &check);

// Whether a path can't lead out of the creation's folder. `inside` gives it back, or fails.
bool isInside(const QString &path);
QString inside(const QString &path);

// Whether a path of the disk is still in the folder when all links in it are followed. Only such files are read, shown or written.
bool staysInside(const QString &path, const QString &folder);

// What follows is how all checks read a creation's files and speak of them. A file that isn't as it should be fails.
QByteArray bytes(const QString &name, const QString &folder);
Json object(const QString &name, const QString &folder);
QString text(const QString &name, const QString &folder);

// The file itself, or all texts in a folder and below it, by path. `folder` is the creation's.
QStringList textFiles(const QString &path, const QString &folder);

// The path as a sentence names it: inside the folder.
QString name(const QString &path, const QString &folder);

// What is needed instead of this name, or nothing when it is that of a file with one of the endings (in small letters, without dot).
std::optional<QString> fileNameProblem(const QString &name, const QStringList &endings);

// At most 12, and how many more there are.
QStringList limited(const QStringList &problems);

}
