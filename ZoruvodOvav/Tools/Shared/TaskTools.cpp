#include "Tools/Shared/TaskTools.h"

#include "Platform/Json.h"
#include "Providers/AddedModels.h"
#include "Providers/Providers.h"
#include "Records/RecordFile.h"

qint64 TaskTools::idIn(const ToolInput &input)
{
    return JsonObject::integer(input.fields(), "id").value_or(0);
}

QList<ProjectTasks::Proposal> TaskTools::proposals(const ToolInput &input, const char *name)
{
    QList<ProjectTasks::Proposal> proposals;
    for (const Json &item : JsonObject::list(input.fields(), name)) {
        if (!item.is_object())
            return {};
        proposals.append({.title = ToolInput::text(item, "title").simplified(),
            .detail = ToolInput::text(item, "detail"),
            .owner = RecordFile::handleIn(ToolInput::text(item, "owner"))});
    }
    return proposals;
}

QString TaskTools::proposalsSchema(const QString &description, const QString &detail, const QString &owner)
{
    static const QString schema = R"json({"type": "array", "description": "%1", "items": {"type": "object", "properties": {
"title": {"type": "string", "description": "What's to be done, in a line"},
"detail": {"type": "string", "description": "What its owner needs to know: what done looks like, what to use, %2"},
"owner": {"type": "string", "description": "The handle of the %3"}
}, "required": ["title", "detail", "owner"], "additionalProperties": false}})json";
    return schema.arg(description, detail, owner);
}

Project TaskTools::projectNow(const ToolContext &context)
{
    const Project &project = *context.project;
    return Projects::named(project.handle, QFileInfo(project.ownFolder()).path()).value_or(project);
}

ToolOutput TaskTools::outsideProject()
{
    return ToolOutput::refused("Tasks belong to projects, and this session isn't in one.", "Not in a project");
}

std::optional<ToolOutput> TaskTools::onlyTheLead(const Project &project, const ToolContext &context, const QString &does)
{
    if (project.lead.isEmpty() || context.agent.isDefault() || context.agent.handle == project.lead)
        return {};
    return ToolOutput::refused(
        project.name + " has a lead, @" + project.lead + ", who " + does + ". Tell them what's needed, or do your own tasks.",
        "Only the lead does that");
}

std::optional<Model> TaskTools::brainOfNewAgent(const QString &named, const ToolContext &context)
{
    if (!named.isEmpty())
        return Providers::model(named);
    if (const std::optional<Model> usual = AddedModels::defaultChat(context.models.value_or(AddedModels::file())))
        return usual;
    return context.model ? context.model : context.agent.brain();
}

QString TaskTools::noSuchModel(const QString &named)
{
    QStringList models;
    for (const Model &model : Providers::models())
        models.append(model.reference());
    return named + " isn't a model the harness has. The models: " + models.join(", ") + '.';
}
