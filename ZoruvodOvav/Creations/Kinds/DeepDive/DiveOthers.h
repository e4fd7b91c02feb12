#pragma once

#include "Creations/Kinds/DeepDive/DeepDive.h"
#include "Knowledge/KnowledgeAsset.h"

// Who else works in the bundle of a dive, told from the histories of both. What they do there isn't held against the dive.
class DiveOthers {
public:
    DiveOthers(const KnowledgeBundle &bundle, const DeepDive::Inventory &before, const Creation &creation);

    // Whether one of them changed, added or removed a file last since the dive began. `name` is its path in the bundle.
    bool changed(const QString &name) const;
    // The same of a document, by its name in any letters.
    bool changedDocument(const QString &id) const { return changed(id + ".md"); }

    bool added(const KnowledgeAsset &asset) const;

private:
    QSet<QString> divers_; // those who work on the dive; without any, nobody knows who the others are
    QMap<QString, QString> lastWorkers_; // by files' names in small letters; empty for what was changed by hand
};
