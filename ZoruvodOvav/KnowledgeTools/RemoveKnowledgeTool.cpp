#include "KnowledgeTools/RemoveKnowledgeTool.h"

#include "Knowledge/KnowledgeAsset.h"
#include "Knowledge/KnowledgeChanges.h"
#include "Knowledge/KnowledgeDocument.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Tools/Shared/CreationTools.h"
#include "Tools/Shared/KnowledgeTools.h"

const ToolDefinition &RemoveKnowledgeTool::definition() const
{
    static const ToolDefinition definition{.name = "remove_knowledge",
        .description = "Take a document out of a knowledge bundle you may write to: for one that's wrong, or that another document has "
                       "replaced. Or, with asset, an asset. The user is asked first. It stays in the bundle's history, so the user can "
                       "bring it back. To mark something as out of date without removing it, say so in the document instead.",
        .inputSchema = R"json({"type": "object", "properties": {
"bundle": {"type": "string", "description": "The bundle, by name"},
"document": {"type": "string", "description": "The document's name, e.g. policies/refunds"},
"asset": {"type": "string", "description": "Instead of a document: the asset's name, e.g. assets/line-length.jpg"}
}, "required": ["bundle"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

QString RemoveKnowledgeTool::summary(const ToolInput &input) const
{
    QStringList parts{input.text("bundle"), input.text(JsonObject::text(input.fields(), "document") ? "document" : "asset")};
    parts.removeAll("");
    return parts.join(" · ");
}

std::optional<PermissionRequest> RemoveKnowledgeTool::permissionRequest(const ToolInput &input, const ToolContext &context) const
{
    const auto found = KnowledgeTools::bundle(input.text("bundle"), context);
    const auto *available = std::get_if<Knowledge::AvailableBundle>(&found);
    if (!available)
        return {};
    const KnowledgeBundle &bundle = available->bundle;
    const QString asset = Knowledge::assetName(input.text("asset"));
    const QString name = asset.isEmpty() ? Knowledge::normalized(input.text("document")) : asset;
    std::optional<QString> preview;
    if (!asset.isEmpty()) {
        if (const std::optional<KnowledgeAsset> kept = Knowledge::asset(asset, bundle))
            preview = kept->description;
    } else if (const std::optional<KnowledgeDocument> document = Knowledge::document(name, bundle)) {
        preview = document->title + Text::following("\n", document->description);
    }
    const QString subject = "remove " + bundle.key() + ' ' + name;
    return PermissionRequest{.tool = "Knowledge",
        .subject = subject,
        .actions = {{{subject}}},
        .question = "Take " + (asset.isEmpty() ? QString() : "the asset ") + name + " out of the " + bundle.title + " bundle?",
        .preview = preview,
        .wideRules = {"Knowledge(remove " + bundle.key() + " *)"}};
}

static QString whereItIs(BundleFolder::Removed where)
{
    return where == BundleFolder::Removed::ToTrash ? " It's in the Trash, should the user want it back."
                                                   : " It's in the bundle's history, should the user want it back.";
}

static ToolOutput removeAsset(const QString &name, const KnowledgeBundle &bundle, const QString &author)
{
    const BundleFolder::Removed where = Knowledge::removeAsset(name, bundle, author);
    QStringList linking;
    for (const KnowledgeDocument &document : Knowledge::documents(bundle)) {
        const QList<Knowledge::AssetLink> links = Knowledge::assetLinks(document.body, document.id);
        if (std::ranges::find(links, name, &Knowledge::AssetLink::name) != links.end())
            linking.append(document.id);
    }
    return {.text = "Took the asset " + name + " out of " + bundle.key() + '.' + whereItIs(where) +
            (linking.isEmpty() ? QString() : " These documents still link to it, and need changing: " + linking.join(", ") + '.'),
        .summary = bundle.key() + " · " + name + " removed"};
}

ToolOutput RemoveKnowledgeTool::run(const ToolInput &input, const ToolContext &context) const
{
    context.holdTo(permissionRequest(input, context));
    const auto found = KnowledgeTools::bundle(input.text("bundle"), context);
    if (const auto *refusal = std::get_if<ToolOutput>(&found))
        return *refusal;
    const auto &[bundle, access] = std::get<Knowledge::AvailableBundle>(found);
    const QString key = bundle.key(), author = CreationTools::author(context);
    if (access == Knowledge::Access::Read)
        return ToolOutput::refused("This session can read the " + key + " bundle but not change it.", "Read only");
    return KnowledgeTools::attempt("Not removed", [&, &bundle = bundle]() -> ToolOutput {
        if (const QString asset = Knowledge::assetName(input.text("asset")); !asset.isEmpty())
            return removeAsset(asset, bundle, author);
        const auto [title, where] = Knowledge::remove(input.text("document"), bundle, author);
        return {.text = "Took “" + title + "” out of " + key + '.' + whereItIs(where), .summary = key + " · removed"};
    });
}
