#pragma once

#include "Platform/JsonName.h"

#include <QMap>
#include <QSet>

// What the scripts of comics, films and audio pieces share: people with names, and files that are still to be made.
namespace ScriptChecks {

inline const QStringList pictures{"png", "jpg", "jpeg", "webp"};

struct Cast {
    QMap<QString, QString> voices{}; // by their names, in small letters
    QStringList problems{};
};
// `sheet` is a name for a picture of somebody, as an example.
Cast castOf(const Json &script, const QString &file, const QString &sheet);

// What is wrong with the name that an item gives to its file: a sentence that begins with `place`, or none.
QStringList nameProblems(const Json &item, const char *key, const QStringList &endings, const QString &place, const QString &example);

// Whether a file's name was used before. It is from now on.
bool isRepeated(const QString &name, QSet<QString> &used);

}
