#pragma once

#include "Knowledge/BundleFolder.h"
#include "Knowledge/KnowledgeBundle.h"

// A file that a bundle keeps beside its documents: a picture, a PDF or a small text file.
struct KnowledgeAsset {
    Q_GADGET
public:
    enum class Kind { Image, PDF, Text };
    Q_ENUM(Kind)

    FIELD(QString, name) // its path in the bundle
    FIELD(Kind, kind)
    FIELD(qint64, bytes)
    FIELD(QString, description)
    FIELD(QString, source) // the address that it came from, if any
    FIELD(QString, addedBy)
    FIELD(QString, path)
    FIELD(bool, isFromOutside) // as with a document
    FIELD(bool, isFromPrivate)
    Q_PROPERTY(QString size READ size)
public:
    QString size() const; // "340 KB"
    bool operator==(const KnowledgeAsset &) const = default;
};

namespace Knowledge {

// By the ending; nothing for what isn't kept.
std::optional<KnowledgeAsset::Kind> assetKind(const QString &name);
// A name as it was meant: without spaces around it and "/" in front.
QString assetName(const QString &written);

// By name.
QList<KnowledgeAsset> assets(const KnowledgeBundle &bundle);
QList<KnowledgeAsset> assetsAmong(const QList<BundleFolder::File> &files, const KnowledgeBundle &bundle);
std::optional<KnowledgeAsset> asset(const QString &name, const KnowledgeBundle &bundle);

// What is wrong with a new asset's name, with a drawing that came from outside, or with a file's size: a sentence, or nothing.
std::optional<QString> problemWithAsset(const QString &name, const KnowledgeBundle &bundle);
std::optional<QString> problemWithSVG(const QByteArray &drawing);
std::optional<QString> problemWithSize(qint64 bytes);

struct NewAsset {
    QByteArray data;
    QString name;
    QString description;
    QString source{};
    bool isFromOutside = false, isFromPrivate = false; // whoever adds it had read such things
};
// Adds the file (true), or replaces the one of that name. `author` as for documents.
bool add(const NewAsset &asset, const KnowledgeBundle &bundle, const QString &author);
BundleFolder::Removed removeAsset(const QString &name, const KnowledgeBundle &bundle, const QString &author);

// What is noted of assets that git ignores stands in a file of its own, which git ignores too.
inline constexpr auto privateNotes = ".assets.json";
// Whether git has merged the notes of two computers, which leaves them for the harness alone to read.
bool areNotesMerged(const KnowledgeBundle &bundle);
// Writes each note anew into the file that it belongs to. To be called then, and when others are ignored than before.
void sortNotes(const KnowledgeBundle &bundle);

// A link in a document to what could be an asset.
struct AssetLink {
    QString name;
    QString text;
    bool isPicture = false;
    bool operator==(const AssetLink &) const = default;
};
QList<AssetLink> assetLinks(const QString &body, const QString &document);

// A Markdown text without its fenced code, in which no link counts.
QString withoutCode(const QString &body);

}
