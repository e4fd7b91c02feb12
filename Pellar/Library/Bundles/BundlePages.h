#pragma once

#include "Knowledge/KnowledgeAccess.h"
#include "Knowledge/KnowledgeSearch.h"
#include "Library/Bundles/KnowledgeLibrary.h"
#include "Markdown/DrawnText.h"

// What the pages of a bundle show.

namespace BundlePart {
Q_NAMESPACE
QML_ELEMENT

enum Page { Unread, Front, Document, NoDocument, NoBundle };
Q_ENUM_NS(Page)
enum Tint { Plain, Accent, Orange, Red };
Q_ENUM_NS(Tint)

}

// A small mark: a tag, or what readers should know first.
struct BundleChip {
    Q_GADGET
    FIELD(QString, symbol)
    FIELD(QString, words)
    FIELD(BundlePart::Tint, tint)
public:
    bool operator==(const BundleChip &) const = default;
};

// A line with something to know, and perhaps a page or a file to open.
struct BundleFact {
    Q_GADGET
    FIELD(QString, symbol)
    FIELD(QString, text)
    FIELD(QString, note)
    FIELD(QString, link)
public:
    bool operator==(const BundleFact &) const = default;
};

// What the front page says beside the contents.
struct BundleFacts {
    Q_GADGET
    FIELD(QList<BundleChip>, chips)
    FIELD(QList<BundleFact>, readers) // who can use it
    FIELD(QList<BundleFact>, files) // that it keeps beside its documents
    FIELD(QList<BundleFact>, changes) // the latest first
public:
    bool operator==(const BundleFacts &) const = default;
};

// The page that is shown.
struct BundlePage {
    Q_GADGET
    FIELD(BundlePart::Page, kind)
    FIELD(QString, id) // the document's; what follows is of one, too
    FIELD(QString, type)
    FIELD(QString, title)
    FIELD(DrawnText, description)
    FIELD(QList<BundleChip>, chips)
    FIELD(QString, text)
    FIELD(QList<BundleFact>, sources)
public:
    bool operator==(const BundlePage &) const = default;
};

struct BundleHit {
    Q_GADGET
    FIELD(QString, id) // the document's
    FIELD(QString, title)
    FIELD(QString, line)
public:
    bool operator==(const BundleHit &) const = default;
};

namespace BundlePages {

BundlePage document(const KnowledgeDocument &document);

// `attachments` are those of this bundle.
BundleFacts facts(const ListedBundle &listed, const QList<KnowledgeAsset> &assets, const QList<Knowledge::Attachment> &attachments,
    const QList<Git::Snapshot> &history);

// The hits of a search in one bundle.
QList<BundleHit> hits(const QList<Knowledge::Hit> &found);

}
