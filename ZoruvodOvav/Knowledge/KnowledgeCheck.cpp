#include "Knowledge/KnowledgeCheck.h"

#include "Knowledge/FrontmatterBlock.h"
#include "Knowledge/KnowledgeAsset.h"
#include "Knowledge/KnowledgeDocument.h"
#include "Platform/Files.h"

#include <QDir>
#include <QRegularExpression>
#include <QSet>

// The links to documents that aren't there.
static QStringList brokenLinks(const QString &body, const QString &document, const QSet<QString> &documents)
{
    static const QRegularExpression link(R"(\]\(([^)#\s]+\.md)(#[^)]*)?\))");
    QStringList broken;
    for (auto found = link.globalMatch(Knowledge::withoutCode(body)); found.hasNext();) {
        const QString target = found.next().captured(1), path = Knowledge::decoded(target);
        if (target.contains("://"))
            continue;
        // One that leads out of the bundle is broken too, whatever would be there.
        const QString folder = document.contains('/') ? document.section('/', 0, -2) + '/' : QString();
        const QString id = QDir::cleanPath(path.startsWith('/') ? Knowledge::normalized(path) : folder + path.chopped(3));
        if (!documents.contains(id.toLower()))
            broken.append(target);
    }
    return broken;
}

static QStringList assetProblems(const KnowledgeBundle &bundle, const QList<std::pair<QString, QString>> &bodies)
{
    const QList<KnowledgeAsset> assets = Knowledge::assets(bundle);
    QSet<QString> names, linked;
    for (const KnowledgeAsset &asset : assets)
        names.insert(asset.name.toLower());
    QStringList problems;
    for (const auto &[id, body] : bodies) {
        for (const Knowledge::AssetLink &link : Knowledge::assetLinks(body, id)) {
            linked.insert(link.name.toLower());
            if (!names.contains(link.name.toLower()))
                problems.append(id + " links to the asset " + link.name + ", which isn't in the bundle.");
            else if (link.isPicture && link.text.isEmpty())
                problems.append(id + " shows " + link.name +
                    " without saying what it is: put a few words in the square brackets, for a reader who can't see it.");
        }
    }
    for (const KnowledgeAsset &asset : assets) {
        if (asset.description.isEmpty())
            problems.append(
                "The asset " + asset.name + " has no description, which is what a search finds and a session reads before looking at it.");
        if (!linked.contains(asset.name.toLower()))
            problems.append("No document links to the asset " + asset.name + '.');
    }
    return problems;
}

Knowledge::Problems Knowledge::problems(const KnowledgeBundle &bundle)
{
    const QList<DocumentFile> files = Knowledge::files(bundle);
    QSet<QString> ids;
    for (const DocumentFile &file : files)
        ids.insert(file.id.toLower());
    Problems problems;
    QList<std::pair<QString, QString>> bodies;
    for (const DocumentFile &file : files) {
        const QString &id = file.id;
        const std::optional<QString> text = Files::textIfReadable(file.path);
        if (!text)
            continue;
        const std::optional<FrontmatterBlock::Document> document = FrontmatterBlock::split(*text);
        bodies.append({id, document ? document->body : *text});
        if (!document) {
            problems.breaks.append(id + ".md has no frontmatter (the --- block that says what it is).");
            continue;
        }
        if (document->block.text("type").isEmpty())
            problems.breaks.append(id + ".md's frontmatter has no “type”.");
        if (document->block.text("description").isEmpty())
            problems.advice.append(id + " has no description, which is what a search shows first.");
        for (const QString &target : brokenLinks(document->body, id, ids))
            problems.advice.append(id + " links to " + target + ", which isn't there (yet).");
    }
    if (files.isEmpty())
        problems.advice.append("It has no documents yet.");
    problems.advice += assetProblems(bundle, bodies);
    return problems;
}
