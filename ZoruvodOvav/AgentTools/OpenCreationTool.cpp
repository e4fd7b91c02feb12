#include "AgentTools/OpenCreationTool.h"

#include "Creations/CreationBrief.h"
#include "Creations/FinishStage.h"
#include "Platform/Json.h"
#include "Tools/Shared/CreationTools.h"

const ToolDefinition &OpenCreationTool::definition() const
{
    static const ToolDefinition definition{.name = "open_creation",
        .description = "Carry on a creation (listed in your instructions under \"Blueprints\", or started earlier): returns where it "
                       "stands, its blueprint's guidance and its current stage's instructions. Use it before working on a creation you "
                       "haven't started or opened in this conversation. With reopen, it goes back to that stage, which and the ones after "
                       "it are then to finish again: for when the user wants an earlier stage's work redone. With uses, it adds what the "
                       "creation should draw on from now (a brand kit made since, a knowledge bundle).",
        .inputSchema = R"json({"type": "object", "properties": {
"creation": {"type": "string", "description": "The creation's handle, e.g. corner-cafe-site"},
"reopen": {"type": ["string", "null"], "description": "A stage's name to go back to, e.g. direction; null to carry on from where it stands"},
"uses": {"type": "array", "items": {"type": "string"}, "description": "More for it to draw on, if anything: other creations here by handle (a brand kit) and knowledge bundles by name"}
}, "required": ["creation"], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

QString OpenCreationTool::summary(const ToolInput &input) const
{
    return input.text("creation") + (JsonObject::text(input.fields(), "reopen") ? " · back to " + input.text("reopen") : "");
}

ToolOutput OpenCreationTool::run(const ToolInput &input, const ToolContext &context) const
{
    const auto found = CreationTools::find(input.text("creation"), context);
    if (const auto *refusal = std::get_if<ToolOutput>(&found))
        return *refusal;
    auto [creation, blueprint] = std::get<CreationTools::Found>(found);
    Creations::savePoint("Changes before this session", creation, CreationTools::author(context));
    if (const QString stage = input.text("reopen"); !stage.isEmpty())
        creation = Creations::goBack(stage, creation, blueprint);

    const auto more = CreationTools::resolve(input.texts("uses"), creation.handle, context);
    if (const auto *refusal = std::get_if<ToolOutput>(&more))
        return *refusal;
    QStringList uses = creation.uses + std::get<QStringList>(more);
    uses.removeDuplicates();
    if (uses != creation.uses)
        creation = Creations::change(creation, [&](Creation &now) { now.uses = uses; });
    QString status = creation.status(blueprint);
    status[0] = status[0].toUpper();
    return {.text = Creations::brief(creation, blueprint, true, CreationTools::sources(creation, context)), .summary = status};
}
