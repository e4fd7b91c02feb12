#pragma once

#include "Knowledge/BundleFolder.h"
#include "Knowledge/KnowledgeBundle.h"

// One Markdown file of a bundle, with what the settings at its top say about it.
struct KnowledgeDocument {
    Q_GADGET
    FIELD(QString, id) // its path in the bundle, without ".md"
    FIELD(QString, type)
    FIELD(QString, title)
    FIELD(QString, description)
    FIELD(QStringList, tags)
    FIELD(QString, status) // "stable", "draft" or "deprecated"
    FIELD(QString, generatedBy) // who changed it last
    FIELD(QString, staleAfter) // when to look at it again, as written
    FIELD(QStringList, sources)
    FIELD(QString, body)
    FIELD(bool, isFromOutside) // its author had read what others wrote
    FIELD(bool, isFromPrivate) // … or the user's private content
    Q_PROPERTY(bool isStale READ isStale)
    Q_PROPERTY(QString caution READ caution)
public:
    bool isStale() const;
    QString caution() const; // what its readers should know first, or empty
    bool operator==(const KnowledgeDocument &) const = default;
};

namespace Knowledge {

struct DocumentFile {
    QString id;
    QString path;
    bool isFromOutside = false; // as all of its bundle
    bool isFromPrivate = false;
    bool operator==(const DocumentFile &) const = default;
};
// All documents of a bundle, by id. The index and the log aren't among them.
QList<DocumentFile> files(const KnowledgeBundle &bundle);
// For those who have the list of all its files.
QList<DocumentFile> documentsAmong(const QList<BundleFolder::File> &files, const KnowledgeBundle &bundle);
QList<KnowledgeDocument> documents(const KnowledgeBundle &bundle);
// The same without their bodies: from memory, as far as the files haven't changed.
std::optional<KnowledgeDocument> summary(const DocumentFile &file);
QList<KnowledgeDocument> summaries(const QList<DocumentFile> &files);
QList<KnowledgeDocument> summaries(const KnowledgeBundle &bundle);
// By its name, however it was written.
std::optional<DocumentFile> file(const QString &name, const KnowledgeBundle &bundle);
std::optional<KnowledgeDocument> document(const QString &name, const KnowledgeBundle &bundle);
// Nothing when the file can't be read.
std::optional<KnowledgeDocument> document(const DocumentFile &file);
// What a text says as a document of that name.
KnowledgeDocument parsed(const QString &text, const QString &id);

// The title of a document that says none: "getting-started" is "Getting started".
QString titleFrom(const QString &id);

// A name as it was meant: "/Policies/refunds.md" is "Policies/refunds".
QString normalized(const QString &name);

// A path out of a link. What can't be decoded is meant as it stands: "100% sure.png".
QString decoded(const QString &written);
// Where a path leads that stands in a document, from the top of the bundle and never above it.
QString pathFrom(const QString &written, const QString &document);

}
