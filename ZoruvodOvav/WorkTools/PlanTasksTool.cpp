#include "WorkTools/PlanTasksTool.h"

#include "Platform/Text.h"
#include "Records/ProjectMembership.h"
#include "Tools/Shared/TaskTools.h"
#include "Tools/UserQuestion.h"

const ToolDefinition &PlanTasksTool::definition() const
{
    static const ToolDefinition definition{.name = "plan_tasks",
        .description = "Set the plan of the project this session is in: its goal, and the tasks still to do, each with the member who "
                       "does it (an agent, a person, or a team for work that needs several of its members). The user is shown the plan "
                       "and approves it before it stands, so use it before work is handed out, and again when the plan has to change. "
                       "Tasks already done are kept; all the others are replaced by the ones you give, so give every task that's still to "
                       "do. Make each task something one member can finish and report on, in the order they should be done. In a project "
                       "with a lead, only the lead plans.",
        .inputSchema = R"json({"type": "object", "properties": {
"goal": {"type": "string", "description": "What the tasks add up to, in a sentence"},
"tasks": )json" +
            TaskTools::proposalsSchema(
                "The tasks still to do, in order", "what to leave alone", "member who does it, e.g. rex; empty for no one in particular") +
            R"json(}, "required": ["goal", "tasks"], "additionalProperties": false})json",
        .strict = true};
    return definition;
}

QString PlanTasksTool::summary(const ToolInput &input) const
{
    return Text::counted(TaskTools::proposals(input, "tasks").size(), "task");
}

static QStringList membersOf(const Project &project)
{
    QStringList handles;
    for (const auto &member : Projects::memberAgents(project, Agents::folder()))
        handles.append(member.who.handle);
    for (const auto &member : Projects::memberPeople(project, Agents::folder()))
        handles.append(member.who.handle);
    for (const auto &member : Projects::memberTeams(project, Agents::folder()))
        handles.append(member.who.handle);
    return handles;
}

// For owners who aren't members.
static std::optional<ToolOutput> refusal(const QList<ProjectTasks::Proposal> &tasks, const Project &project)
{
    const QStringList members = membersOf(project);
    QStringList strangers;
    for (const ProjectTasks::Proposal &task : tasks)
        if (!task.owner.isEmpty() && !members.contains(task.owner) && !strangers.contains(task.owner))
            strangers.append(task.owner);
    if (strangers.isEmpty())
        return {};
    strangers.sort();
    return ToolOutput::refused("Not members of " + project.name + ": @" + strangers.join(", @") + ". " +
            (members.isEmpty() ? "It has no members yet: leave the owners empty." : "Its members: @" + members.join(", @") + '.') +
            " Give each task an owner from its members (or none), and call plan_tasks again.",
        "Owners who aren't members");
}

ToolOutput PlanTasksTool::run(const ToolInput &input, const ToolContext &context) const
{
    if (!context.project)
        return TaskTools::outsideProject();
    const Project project = TaskTools::projectNow(context);
    if (const std::optional<ToolOutput> refusal = TaskTools::onlyTheLead(project, context, "plans its work"))
        return *refusal;
    const QList<ProjectTasks::Proposal> tasks = TaskTools::proposals(input, "tasks");
    if (tasks.isEmpty() || std::ranges::any_of(tasks, [](const auto &task) { return task.title.isEmpty(); }))
        return ToolOutput::refused("A plan needs at least one task, each with a title.", "No tasks");
    if (const std::optional<ToolOutput> refusal = ::refusal(tasks, project))
        return *refusal;

    const QString goal = input.text("goal");
    const TaskList before = ProjectTasks::load(project);
    const QString kept = before.done() > 0 ? ", keeping the " + QString::number(before.done()) + " done" : "";
    const UserQuestion question{.request = {.tool = "Tasks",
                                    .subject = project.name + " · a plan of " + summary(input) + kept,
                                    .question = "Approve this plan?",
                                    .preview = ProjectTasks::listing(ProjectTasks::planned(goal, tasks, before), true)},
        .tool = label(),
        .input = summary(input)};
    if (const ApprovalAnswer answer = question.ask(context); answer.isNo())
        return UserQuestion::refusal(answer,
            ToolOutput::refused(
                "The user hasn't approved the plan. Ask what they'd like changed (unless they've said), then call plan_tasks again.",
                "Not approved yet"));

    // A task that was finished while the user thought about it stays done.
    const std::lock_guard lock(ProjectTasks::changing);
    const TaskList plan = ProjectTasks::planned(goal, tasks, ProjectTasks::load(project));
    ProjectTasks::write(plan, project);
    return {.text = "The user approved the plan. " + project.name + "'s tasks:\n\n" + ProjectTasks::listing(plan, true) +
            "\n\nEach owner marks a task with update_task: doing when it's started, done (with what came of it) when it's finished. "
            "read_tasks shows the list as it stands.",
        .summary = "Approved · " + plan.progress(),
        .outsideContent = plan.isFromOutside()};
}
