#pragma once

#include <QSet>
#include <QStringList>
#include <optional>
#include <stop_token>

// What the desktop has noted down of the words in the user's files.
namespace FileIndex {

using Paths = QSet<QString>;

// For each word, the files that hold one that begins so. Nothing where this computer keeps no index. Ends with `Cancelled` when the work is
// stopped.
std::optional<QList<Paths>> holding(const QStringList &words);

}

// The one function that the part offers. Fails when there is no index.
using AskFileIndex = void(const QStringList &words, QList<FileIndex::Paths> &found, std::stop_token stop);
