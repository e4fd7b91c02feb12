#include "Library/Bundles/BundlePages.h"

#include "Library/Bundles/BundleContents.h"
#include "Markdown/Markdown.h"
#include "Platform/Text.h"

using namespace BundlePart;

static QList<BundleChip> chipsOf(const KnowledgeDocument &document)
{
    QList<BundleChip> chips;
    if (document.status == "deprecated")
        chips.append({"archivebox", "Deprecated: kept for the record", Red});
    else if (document.isStale())
        chips.append({"clock.badge.exclamationmark", "Stale since " + document.staleAfter.left(10), Orange});
    else if (document.status == "draft")
        chips.append({"pencil.line", "Draft: not yet verified by a person", Orange});
    for (const QString &tag : document.tags)
        chips.append(BundleChip{.symbol = "tag", .words = tag});
    return chips;
}

BundlePage BundlePages::document(const KnowledgeDocument &document)
{
    BundlePage page{.kind = Document,
        .id = document.id,
        .type = document.type.toUpper(),
        .title = document.title,
        .description = DrawnText(document.description),
        .chips = chipsOf(document),
        .text = BundleContents::text(document.body, document.title)};
    for (const QString &source : document.sources)
        page.sources.append({.text = source, .link = QUrl(source, QUrl::StrictMode).scheme().startsWith("http") ? source : QString()});
    return page;
}

static QString symbolOf(KnowledgeAsset::Kind kind)
{
    using Kind = KnowledgeAsset::Kind;
    return kind == Kind::Image ? "photo" : kind == Kind::PDF ? "doc.richtext" : "tablecells";
}

BundleFacts BundlePages::facts(const ListedBundle &listed, const QList<KnowledgeAsset> &assets,
    const QList<Knowledge::Attachment> &attachments, const QList<Git::Snapshot> &history)
{
    BundleFacts facts;
    if (listed.projectName)
        facts.chips.append({"folder.fill", "Project: " + *listed.projectName, Accent});
    else
        facts.chips.append(BundleChip{.symbol = "square.stack.3d.up.fill", .words = "Workspace"});
    facts.chips.append({"doc.text", Text::counted(listed.documents, "document")});
    if (listed.drafts > 0)
        facts.chips.append({"pencil.line", QString::number(listed.drafts) + " not yet verified", Orange});
    if (listed.bundle.locked)
        facts.chips.append(BundleChip{.symbol = "lock.fill", .words = "Locked"});

    if (listed.projectName)
        facts.readers.append({"folder", "Every session in the project " + *listed.projectName, "can read"});
    for (const Knowledge::Attachment &attachment : attachments)
        facts.readers.append(
            {attachment.to.startsWith('@') ? "person.badge.gearshape" : "person.2", BundleContents::wordsForTarget(attachment.to),
                attachment.access == Knowledge::Access::Write ? "can read and add to it" : "can read"});
    for (const KnowledgeAsset &asset : assets)
        facts.files.append({symbolOf(asset.kind), asset.name.section('/', -1),
            asset.description.isEmpty() ? asset.size() : asset.description, asset.path});
    for (const Git::Snapshot &snapshot : history)
        facts.changes.append({"clock", snapshot.message, snapshot.day + " · " + snapshot.author});
    return facts;
}

QList<BundleHit> BundlePages::hits(const QList<Knowledge::Hit> &found)
{
    QList<BundleHit> hits;
    for (const Knowledge::Hit &hit : found)
        hits.append({hit.document.id, hit.document.title, hit.line.isEmpty() ? hit.document.description : Markdown::plain(hit.line)});
    return hits;
}
