#pragma once

#include "Knowledge/KnowledgeDocument.h"

#include <QUrl>
#include <variant>

// A row of a bundle's contents: a document, or a folder that holds some.
struct BundleEntry {
    Q_GADGET
    FIELD(QString, id) // the document's name, or the folder's path in the bundle
    FIELD(QString, title)
    FIELD(QString, type) // of a document, as what follows
    FIELD(QString, description)
    FIELD(int, depth)
    FIELD(bool, isFolder)
    FIELD(bool, isClosed) // what the folder holds isn't listed
    FIELD(bool, isDraft)
public:
    bool operator==(const BundleEntry &) const = default;
};

// The pages that somebody has read in a bundle. One without a name is the front page.
struct BundleTrail {
    Q_GADGET
    FIELD(QString, shown)
    FIELD(QStringList, before) // to go back to, the latest last
    FIELD(QStringList, after) // to go forward to, the latest last
public:
    void go(const QString &page);
    void goBack();
    void goForward();
    bool operator==(const BundleTrail &) const = default;
};

// The rules by which a bundle's Markdown is shown.
namespace BundleContents {

// All documents below their folders. In each folder the documents come first, and of these its overview.
QList<BundleEntry> entries(const QList<KnowledgeDocument> &documents);
// A folder's name as words: "release-notes_2024" is "Release notes 2024".
QString folderTitle(const QString &name);

struct Document {
    QString id;
    bool operator==(const Document &) const = default;
};
struct File {
    QString name;
    bool operator==(const File &) const = default;
};
struct Outside {
    bool operator==(const Outside &) const = default;
};
// Where a link leads that stands in a document, or on the front page.
std::variant<Document, File, Outside> target(const QUrl &link, const QString &document);

// A body without a heading at its top that only repeats the title.
QString text(const QString &body, const QString &title);

// For whom an attachment is.
QString wordsForTarget(const QString &target);

}
