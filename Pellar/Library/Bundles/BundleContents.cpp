#include "Library/Bundles/BundleContents.h"

#include "Platform/Text.h"

#include <QMap>

void BundleTrail::go(const QString &page)
{
    if (page == shown)
        return;
    before.append(std::exchange(shown, page));
    after.clear();
}

void BundleTrail::goBack()
{
    if (!before.isEmpty())
        after.append(std::exchange(shown, before.takeLast()));
}

void BundleTrail::goForward()
{
    if (!after.isEmpty())
        before.append(std::exchange(shown, after.takeLast()));
}

static bool isOverview(const BundleEntry &entry)
{
    return QStringList{"overview", "readme", "introduction"}.contains(entry.id.section('/', -1).toLower());
}

QString BundleContents::folderTitle(const QString &name)
{
    const QString title = QString(name).replace('-', ' ').replace('_', ' ');
    return Text::first(title, 1).toUpper() + Text::withoutFirst(title, 1);
}

QList<BundleEntry> BundleContents::entries(const QList<KnowledgeDocument> &documents)
{
    struct Folder {
        QList<BundleEntry> documents;
        QStringList folders;
    };
    QHash<QString, Folder> folders; // by their paths
    const auto folderOf = [](const QString &path) { return path.left(std::max<qsizetype>(path.lastIndexOf('/'), 0)); };
    for (const KnowledgeDocument &document : documents) {
        QString folder = folderOf(document.id);
        folders[folder].documents.append({.id = document.id,
            .title = document.title,
            .type = document.type,
            .description = document.description,
            .depth = int(document.id.count('/')),
            .isDraft = document.status == "draft"});
        for (; !folder.isEmpty(); folder = folderOf(folder))
            if (QStringList &beside = folders[folderOf(folder)].folders; !beside.contains(folder))
                beside.append(folder);
    }

    QList<BundleEntry> entries;
    const auto add = [&](const auto &add, const QString &path, int depth) -> void {
        Folder folder = folders.take(path);
        std::ranges::stable_sort(folder.documents, Text::isBefore, &BundleEntry::title);
        std::ranges::stable_partition(folder.documents, isOverview);
        entries += folder.documents;
        std::ranges::stable_sort(folder.folders, Text::isBefore);
        for (const QString &inner : folder.folders) {
            entries.append({.id = inner, .title = folderTitle(inner.section('/', -1)), .depth = depth, .isFolder = true});
            add(add, inner, depth + 1);
        }
    };
    add(add, {}, 0);
    return entries;
}

std::variant<BundleContents::Document, BundleContents::File, BundleContents::Outside> BundleContents::target(
    const QUrl &link, const QString &document)
{
    if (!link.scheme().isEmpty() && link.scheme() != "file")
        return Outside();
    const QString path = Knowledge::pathFrom(link.path(QUrl::FullyDecoded), document);
    if (path.endsWith(".md", Qt::CaseInsensitive))
        return Document{path.chopped(3)};
    return File{path};
}

QString BundleContents::text(const QString &body, const QString &title)
{
    const QStringList lines = body.split('\n');
    const auto first = std::ranges::find_if(lines, [](const QString &line) { return !Text::trimmedOfSpaces(line).isEmpty(); });
    if (first == lines.end() || !first->startsWith("# ") || Text::trimmedOfSpaces(first->mid(2)).compare(title, Qt::CaseInsensitive) != 0)
        return body;
    return QStringList(first + 1, lines.end()).join('\n').trimmed();
}

QString BundleContents::wordsForTarget(const QString &target)
{
    if (target == "everyone")
        return "Every session in the workspace";
    if (target == "sessions")
        return "Your own sessions, with no agent";
    return target.startsWith("::") ? "Every session in the project " + target : target;
}
