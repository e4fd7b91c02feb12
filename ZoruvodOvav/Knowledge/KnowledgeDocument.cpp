#include "Knowledge/KnowledgeDocument.h"

#include "Formats/Dates.h"
#include "Knowledge/FrontmatterBlock.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

#include <QDirIterator>
#include <QRegularExpression>
#include <algorithm>

static constexpr qsizetype endingSize = 3; // ".md"

bool KnowledgeDocument::isStale() const
{
    const std::optional<QDateTime> time = Dates::read(staleAfter);
    return time && *time <= QDateTime::currentDateTimeUtc();
}

QString KnowledgeDocument::caution() const
{
    if (status == "deprecated")
        return "deprecated: it's kept for the record, and shouldn't be relied on";
    if (isStale())
        return "stale since " + staleAfter.left(10) + ": check it before relying on it";
    if (status == "draft")
        return "a draft: written by a model" + (generatedBy.isEmpty() ? QString() : " (" + generatedBy + ')') +
            ", not yet verified by a person";
    return {};
}

QList<Knowledge::DocumentFile> Knowledge::files(const KnowledgeBundle &bundle)
{
    QList<DocumentFile> files;
    const QString root = Files::resolved(bundle.folder);
    QDirIterator walk(root, {"*.md"}, QDir::Files, QDirIterator::Subdirectories); // a name filter takes capitals too
    while (walk.hasNext()) {
        const QString path = walk.next(), name = walk.fileName().toLower();
        if (walk.fileInfo().isSymLink() && !Files::isAtOrIn(Files::resolved(path), root))
            continue; // a bundle that came from elsewhere must not show the user's other files
        if (name != "index.md" && name != "log.md")
            files.append({path.mid(root.size() + 1).chopped(endingSize), path});
    }
    std::ranges::sort(files, {}, &DocumentFile::id);
    return files;
}

QList<KnowledgeDocument> Knowledge::documents(const KnowledgeBundle &bundle)
{
    QList<KnowledgeDocument> documents;
    for (const DocumentFile &file : files(bundle))
        if (const std::optional<KnowledgeDocument> document = Knowledge::document(file))
            documents.append(*document);
    return documents;
}

std::optional<KnowledgeDocument> Knowledge::document(const QString &name, const KnowledgeBundle &bundle)
{
    const QString wanted = normalized(name);
    for (const DocumentFile &file : files(bundle))
        if (file.id.compare(wanted, Qt::CaseInsensitive) == 0)
            return document(file);
    return {};
}

static QString titleFrom(const QString &id)
{
    const QString title = id.section('/', -1).replace('-', ' ');
    return title.left(1).toUpper() + title.mid(1);
}

std::optional<KnowledgeDocument> Knowledge::document(const DocumentFile &file)
{
    std::optional<QString> text = Files::textIfReadable(file.path);
    if (!text)
        return {};
    text->replace("\r\n", "\n");
    const auto [block, body] = FrontmatterBlock::split(*text).value_or(FrontmatterBlock::Document{{}, text->trimmed()});
    const QString title = block.text("title"), status = block.text("status").toLower();
    return KnowledgeDocument{.id = file.id,
        .type = block.text("type"),
        .title = title.isEmpty() ? titleFrom(file.id) : title,
        .description = block.text("description"),
        .tags = block.list("tags"),
        .status = status.isEmpty() ? "stable" : status,
        .generatedBy = block.text("generated", "by"),
        .staleAfter = block.text("stale_after"),
        .sources = block.sources(),
        .body = body};
}

QString Knowledge::normalized(const QString &name)
{
    static const QRegularExpression start("^[./]+");
    QString normalized = Text::trimmedOfSpaces(name);
    if (normalized.startsWith('/') || normalized.startsWith("./"))
        normalized.remove(start);
    return normalized.endsWith(".md", Qt::CaseInsensitive) ? normalized.chopped(endingSize) : normalized;
}
