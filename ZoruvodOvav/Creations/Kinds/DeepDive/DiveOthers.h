#pragma once

#include "Creations/Kinds/DeepDive/DeepDive.h"

// Who else works in the bundle of a dive, told from the histories of both. What they do there isn't held against the dive.
class DiveOthers {
public:
    DiveOthers(const KnowledgeBundle &bundle, const DeepDive::Inventory &before, const Creation &creation);

    // Whether one of them changed, added or removed a file last since the dive began. `name` is its path in the bundle.
    bool changed(const QString &name) const;
    // The same of a document, by its name in any letters.
    bool changedDocument(const QString &id) const { return changed(id + ".md"); }

    // Whether an author is one of them, as an asset names who added it.
    bool include(const QString &author) const;

private:
    QSet<QString> divers_; // the handles of those who work on the dive; without any, nobody knows who the others are
    QMap<QString, QString> lastAuthors_; // by files' names in small letters; empty for what was changed by hand
};
