#include "KnowledgeTools/SearchKnowledgeTool.h"

#include "Knowledge/KnowledgeSearch.h"
#include "KnowledgeTools/ReadKnowledgeTool.h"
#include "Platform/Text.h"
#include "Tools/Shared/KnowledgeTools.h"

const ToolDefinition &SearchKnowledgeTool::definition() const
{
    static const ToolDefinition definition{.name = "search_knowledge",
        .description =
            "Search your knowledge bundles: collections of documents on a subject, kept for when you need to know more than you were told. "
            "Use it before answering from memory when a task touches a bundle's subject. Give a few words to look for, or a short "
            "question; you get the documents that have those words, best first, each with its bundle, its name, what it is, and a line "
            "that matched. Words are matched in any form (line finds lines), and a close relative counts for a little (font finds "
            "typeface), but it's the words that are matched, not their meaning: if little comes back, try the words the documents would "
            "use. Then read the ones that matter with read_knowledge. With no bundle named, all of yours are searched.",
        .inputSchema = R"json({"type": "object", "properties": {
"query": {"type": "string", "description": "A few words to look for, e.g. refund policy enterprise"},
"bundle": {"type": "string", "description": "A bundle to search, by name; all of yours if left out"},
"type": {"type": "string", "description": "Only documents of this type, e.g. How-to"},
"tag": {"type": "string", "description": "Only documents with this tag"}
}, "required": ["query"]})json",
        .strict = false};
    return definition;
}

QString SearchKnowledgeTool::summary(const ToolInput &input) const
{
    return input.written({"bundle", "query"}).join(" · ");
}

static QString lineOf(const Knowledge::Hit &hit)
{
    const KnowledgeDocument &document = hit.document;
    return "- " + hit.bundle.key() + " · " + document.id + ": " + document.title + " (" +
        (document.type.isEmpty() ? "no type" : document.type) + Text::following("; ", document.caution()) + ')' +
        Text::following("\n  ", document.description) + (hit.line.isEmpty() ? QString() : "\n  “" + hit.line + "”") +
        (hit.related.isEmpty()
                ? QString()
                : "\n  (It has none of those words; it was found by ones that mean nearly the same: " + hit.related.join(", ") + ".)");
}

ToolOutput SearchKnowledgeTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QString query = input.checked().text("query"), type = input.text("type"), tag = input.text("tag");
    QList<KnowledgeBundle> bundles;
    for (const Knowledge::AvailableBundle &available : Knowledge::available(context.agent, context.project))
        bundles.append(available.bundle);
    if (bundles.isEmpty())
        return KnowledgeTools::none();
    if (const QString name = input.text("bundle"); !name.isEmpty()) {
        const auto found = KnowledgeTools::bundle(name, context);
        if (const auto *refusal = std::get_if<ToolOutput>(&found))
            return *refusal;
        bundles = {std::get<Knowledge::AvailableBundle>(found).bundle};
    }

    QStringList documents, assets, keys;
    bool isFromOutside = false, isFromPrivate = false;
    for (const Knowledge::Hit &hit : Knowledge::search(query, bundles, type, tag, 10)) {
        documents.append(lineOf(hit));
        isFromOutside |= hit.document.isFromOutside;
        isFromPrivate |= hit.document.isFromPrivate;
    }
    if (type.isEmpty() && tag.isEmpty())
        for (const auto &[bundle, asset] : Knowledge::searchAssets(query, bundles, 5)) {
            assets.append("- " + bundle.key() + " · " + ReadKnowledgeTool::line(asset));
            isFromOutside |= asset.isFromOutside;
            isFromPrivate |= asset.isFromPrivate;
        }
    for (const KnowledgeBundle &bundle : bundles)
        keys.append(bundle.key());
    const QString assetPart = assets.isEmpty() ? QString() : "\n\nAssets (get one with read_knowledge and assets):\n\n" + assets.join('\n');
    if (!documents.isEmpty())
        return {.text = "Found, best first:\n\n" + documents.join('\n') + "\n\nRead one with read_knowledge (its bundle and its name)." +
                assetPart,
            .summary = QString::number(documents.size()) + " found",
            .outsideContent = isFromOutside,
            .privateContent = isFromPrivate};
    if (!assets.isEmpty())
        return {.text = "No document in " + keys.join(", ") + " has “" + query + "”." + assetPart,
            .summary = Text::counted(assets.size(), "asset") + " found",
            .outsideContent = isFromOutside,
            .privateContent = isFromPrivate};
    return {
        .text = "Nothing in " + keys.join(", ") + " has “" + query + "”. Try other words, or read a bundle's index with read_knowledge.",
        .summary = "Nothing found"};
}
