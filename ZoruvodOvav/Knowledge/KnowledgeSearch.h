#pragma once

#include "Knowledge/KnowledgeAsset.h"
#include "Knowledge/KnowledgeDocument.h"

// Finds what answers a question in plain words.
namespace Knowledge {

struct Hit {
    KnowledgeBundle bundle;
    KnowledgeDocument document; // without its body
    QString line; // of the body, where the words stand; empty when they don't
    QStringList related; // the words by which it was found, when it holds none of those asked for
    bool operator==(const Hit &) const = default;
};
// The best first. An empty type or tag is any.
QList<Hit> search(const QString &question, const QList<KnowledgeBundle> &bundles, const QString &type, const QString &tag, qsizetype limit);

struct AssetHit {
    KnowledgeBundle bundle;
    KnowledgeAsset asset;
    bool operator==(const AssetHit &) const = default;
};
QList<AssetHit> searchAssets(const QString &question, const QList<KnowledgeBundle> &bundles, qsizetype limit);

}
