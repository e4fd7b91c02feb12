#include "Sessions/Saved/ToolSteps.h"

#include "Formats/Dates.h"
#include "Platform/Json.h"

Json ToolSteps::json(const ToolStep &step)
{
    Json json = {{"tool", step.name}, {"input", step.input}, {"summary", step.summary}, {"succeeded", step.succeeded},
        {"at", Dates::written(step.at)}, {"turn", step.turn}};
    if (step.waited > 0)
        json["waited"] = QString::number(step.waited, 'f', 1).toDouble();
    if (step.after)
        json["after"] = *step.after;
    return json;
}

std::optional<ToolStep> ToolSteps::read(const Json &json)
{
    const std::optional<QString> name = JsonObject::text(json, "tool");
    const std::optional<qint64> turn = JsonObject::integer(json, "turn");
    if (!name || !turn)
        return {};
    return ToolStep{.name = *name,
        .input = JsonObject::text(json, "input").value_or(""),
        .summary = JsonObject::text(json, "summary").value_or(""),
        .succeeded = JsonObject::boolean(json, "succeeded").value_or(true),
        .at = Dates::read(JsonObject::text(json, "at").value_or("")).value_or(QDateTime()),
        .turn = *turn,
        .waited = JsonObject::number(json, "waited").value_or(0),
        .after = JsonObject::integer(json, "after")};
}

QList<ToolStep> ToolSteps::summedUp(QList<ToolStep> steps)
{
    for (ToolStep &step : steps) {
        step.turn = 0;
        step.after.reset();
    }
    return steps;
}

QList<ToolStep> ToolSteps::kept(const QList<ToolStep> &steps, qint64 replaced, qint64 added)
{
    QList<ToolStep> kept;
    for (ToolStep step : steps)
        if (step.turn >= replaced) {
            step.turn += added - replaced;
            kept.append(step);
        }
    return kept;
}
