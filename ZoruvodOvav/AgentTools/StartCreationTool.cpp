#include "AgentTools/StartCreationTool.h"

#include "Creations/CreationBrief.h"
#include "Creations/Services.h"
#include "Platform/Text.h"
#include "Tools/Hooks.h"
#include "Tools/Shared/CreationTools.h"

const ToolDefinition &StartCreationTool::definition() const
{
    static const ToolDefinition definition{.name = "start_creation",
        .description = "Start a creation from a blueprint (listed in your instructions under \"Blueprints\"): the harness makes its folder "
                       "and returns the first stage's instructions. Use it when the user asks for something a blueprint makes, instead of "
                       "deciding the files and steps yourself. To carry on one that exists, use open_creation. When it should follow "
                       "something made before (a brand kit for its look, a knowledge bundle for its facts), name those in uses.",
        .inputSchema = R"json({"type": "object", "properties": {
"blueprint": {"type": "string", "description": "The blueprint's name, e.g. website"},
"title": {"type": "string", "description": "What this creation is called, e.g. Corner Café site"},
"uses": {"type": "array", "items": {"type": "string"}, "description": "What it draws on, if anything: other creations here by handle (a brand kit) and knowledge bundles by name"}
}, "required": ["blueprint", "title"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

QString StartCreationTool::summary(const ToolInput &input) const
{
    QStringList parts{input.text("blueprint"), input.text("title")};
    parts.removeAll("");
    return parts.join(" · ");
}

ToolOutput StartCreationTool::run(const ToolInput &input, const ToolContext &context) const
{
    const QString name = input.text("blueprint").toLower();
    const QList<Blueprint> blueprints = Blueprints::discover().blueprints;
    const auto blueprint = std::ranges::find(blueprints, name, &Blueprint::name);
    if (blueprint == blueprints.end()) {
        QStringList names;
        for (const Blueprint &each : blueprints)
            names.append(each.name);
        return ToolOutput::refused(
            "There's no blueprint called " + name + ". The blueprints: " + names.join(", ") + '.', "No such blueprint");
    }
    const auto found = CreationTools::resolve(input.texts("uses"), "", context);
    if (const auto *refusal = std::get_if<ToolOutput>(&found))
        return *refusal;
    const QStringList uses = std::get<QStringList>(found);

    Creation creation = Creations::start(*blueprint, input.text("title"), Creations::folder(context.project));
    Services::stop(creation.handle, creation.folder); // of an earlier one whose folder the user has deleted: it may be on the network
    if (!uses.isEmpty())
        creation = Creations::change(creation, [&](Creation &now) { now.uses = uses; });
    Creations::savePoint("Start " + creation.title, creation, CreationTools::author(context));
    Hooks::fire(HookEvent::Kind::CreationStart, CreationTools::event(creation, ""), context);
    return {.text = Creations::brief(creation, *blueprint, true, CreationTools::sources(creation, context)),
        .summary = "Started " + creation.handle + ": " + creation.status(*blueprint) +
            Text::following(" · draws on ", uses.join(", ").remove("knowledge:"))};
}
