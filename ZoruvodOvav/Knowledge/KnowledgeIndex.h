#pragma once

#include "Knowledge/KnowledgeBundle.h"

#include <QMap>

class QDateTime;

// What a bundle says of itself, beside its documents: an index in each folder, and at the top the log of all changes.
namespace Knowledge {

// How the indexes name a document. It tells what the harness wrote there from what people did.
struct IndexWords {
    QString title; // as it stands in the link
    QString about; // behind it
    bool operator==(const IndexWords &) const = default;
};
// Those of each document, by its name in small letters. What people changed in the documents since the harness last wrote the indexes is
// the last snapshot then.
QMap<QString, IndexWords> indexWords(const KnowledgeBundle &bundle, bool wasChangedByHand);

// Brings the indexes up to date. The order of the entries and all that people wrote there stay. `before` is what the indexes said until
// the change.
void refreshIndexes(const KnowledgeBundle &bundle, const QMap<QString, IndexWords> &before = {});

// Adds what happened to the log. `kind` is a word such as "Update".
void log(const QString &kind, const QString &text, const KnowledgeBundle &bundle, const QDateTime &time);

// The index at the top, for readers.
QString index(const KnowledgeBundle &bundle);

// A link as Markdown reads it, whatever the name and the text hold.
QString link(const QString &text, const QString &path);

}
