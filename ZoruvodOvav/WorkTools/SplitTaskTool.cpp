#include "WorkTools/SplitTaskTool.h"

#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Records/Person.h"
#include "Records/Team.h"
#include "Tools/Shared/TaskTools.h"

const ToolDefinition &SplitTaskTool::definition() const
{
    static const ToolDefinition definition{.name = "split_task",
        .description = "Split a task that's your team's into parts, each for one member of the team (you can keep parts for yourself). "
                       "Use it when the project's plan gives your team a task, before handing anything out: then hand the parts to their "
                       "owners with assign_tasks, check what comes back, put it together, and mark the team's task done with update_task. "
                       "Parts already done are kept; the others are replaced by the ones you give, so give every part still to do. Only "
                       "the lead of the team that owns the task can split it. The user isn't asked: they approved the plan the task is "
                       "in, and see the parts in it.",
        .inputSchema = R"json({"type": "object", "properties": {
"id": {"type": "integer", "description": "The number of your team's task"},
"parts": )json" +
            TaskTools::proposalsSchema("The parts still to do, in order", "what the other parts are doing",
                "team member who does it, e.g. leo (yours, for a part you keep)") +
            R"json(}, "required": ["id", "parts"], "additionalProperties": false})json",
        .strict = true};
    return definition;
}

QString SplitTaskTool::summary(const ToolInput &input) const
{
    return "task " + QString::number(TaskTools::idIn(input)) + " · " +
        Text::counted(JsonObject::list(input.fields(), "parts").size(), "part");
}

// For owners who aren't on the team, or are gone.
static std::optional<ToolOutput> refusal(const QList<ProjectTasks::Proposal> &parts, const Team &team, const Project &project)
{
    const QList<Agent> agents = Agents::available(project.handle, Agents::folder());
    const auto isThere = [&](const QString &handle) {
        return std::ranges::find(agents, handle, &Agent::handle) != agents.end() || People::named(handle, People::folder());
    };
    QStringList strangers, members;
    for (const ProjectTasks::Proposal &part : parts)
        if (!(team.member(part.owner) && isThere(part.owner)) && !strangers.contains(part.owner))
            strangers.append(part.owner);
    if (strangers.isEmpty())
        return {};
    strangers.sort();
    for (QString &owner : strangers)
        owner = owner.isEmpty() ? "(no owner)" : '@' + owner;
    for (const ProjectMember &member : team.members)
        if (isThere(member.handle))
            members.append('@' + member.handle);
    return ToolOutput::refused("Not on the " + team.name + " team: " + strangers.join(", ") + ". Its members: " + members.join(", ") +
            ". Give each part to one of them, and call split_task again.",
        "Owners not on the team");
}

ToolOutput SplitTaskTool::run(const ToolInput &input, const ToolContext &context) const
{
    if (!context.project)
        return TaskTools::outsideProject();
    const Project project = TaskTools::projectNow(context);
    const qint64 id = TaskTools::idIn(input);
    const QString number = QString::number(id);
    const QList<ProjectTask> planned = ProjectTasks::load(project).planned();
    const auto task = std::ranges::find(planned, id, &ProjectTask::id);
    if (task == planned.end())
        return ToolOutput::refused(
            project.name + " has no task " + number + " that can be split (a part can't be split further).", "No such task");

    const QList<Team> teams = Teams::available(project.handle, Teams::folder());
    const auto team = std::ranges::find(teams, task->owner, &Team::handle);
    if (team == teams.end())
        return ToolOutput::refused("Task " + number + " isn't a team's, so it has no parts: its owner does it.", "Not a team's task");
    if (!context.agent.isDefault() && context.agent.handle != team->lead)
        return ToolOutput::refused("Task " + number + " is the " + team->name + " team's, and its lead" +
                (team->lead.isEmpty() ? "" : ", @" + team->lead + ',') + " splits it. Do the part that's yours.",
            "Only the team's lead splits it");

    const QList<ProjectTasks::Proposal> parts = TaskTools::proposals(input, "parts");
    if (parts.isEmpty() || std::ranges::any_of(parts, [](const auto &part) { return part.title.isEmpty(); }))
        return ToolOutput::refused("Give at least one part, each with a title.", "No parts");
    if (const std::optional<ToolOutput> refusal = ::refusal(parts, *team, project))
        return *refusal;

    const TaskList list = ProjectTasks::split(id, parts, project, context.outsideContent->outside());
    QStringList owners;
    for (const ProjectTasks::Proposal &part : parts)
        owners.append('@' + part.owner);
    return {.text = "Task " + number + " is split. " + project.name + "'s tasks:\n\n" + ProjectTasks::listing(list, true) +
            "\n\nHand the parts that aren't yours to their owners with assign_tasks (several at once when they don't wait on each other), "
            "and do your own. A part that's a person's waits on them.",
        .summary = Text::counted(parts.size(), "part") + " · " + owners.join(", "),
        .outsideContent = list.isFromOutside()};
}
