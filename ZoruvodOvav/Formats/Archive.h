#pragma once

#include "Platform/Failure.h"

#include <QMap>
#include <QStringList>
#include <functional>

// Folders packed into one file, and such files unpacked.
namespace Archive {

// Packs what the folder holds, but for what `leavingOut` names (by the paths inside it) and ".DS_Store" files.
// The file takes the place of an old one when it is whole.
void zip(const QString &folder, const QString &destination, const QStringList &leavingOut = {});

// Unpacks a zip or tar file over what the folder holds. Nothing is written outside of the folder, and no link stays in it. Fails as soon
// as there would be more than `most` bytes: a small archive can hold endless data.
void unpack(const QString &archive, const QString &folder, qint64 most);

// The files in a zip archive whose paths are wanted, by these paths. Nothing is written to the disk.
// Fails as `TooLarge` when they hold more than `most` bytes together.
QMap<QString, QByteArray> files(const QString &archive, const std::function<bool(const QString &)> &wants, qint64 most);
struct TooLarge : Failure {
    using Failure::Failure;
};

// What an archive names, in its order and as it stands there: `unpack` mends bad names and leaves links out.
struct Entry {
    QByteArray name;
    bool isLink = false;
};
QList<Entry> entries(const QString &archive);

}
