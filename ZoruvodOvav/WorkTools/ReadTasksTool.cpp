#include "WorkTools/ReadTasksTool.h"

#include "Tools/Shared/TaskTools.h"

const ToolDefinition &ReadTasksTool::definition() const
{
    static const ToolDefinition definition{.name = "read_tasks",
        .description = "Read the task list of the project this session is in, as it stands now: its goal, and each task with its owner, "
                       "where it stands, what it needs and what came of it. Your instructions have the list as it was when this session "
                       "started; use this when it may have changed since.",
        .inputSchema = R"json({"type": "object", "properties": {}, "required": [], "additionalProperties": false})json",
        .strict = false};
    return definition;
}

ToolOutput ReadTasksTool::run(const ToolInput &, const ToolContext &context) const
{
    if (!context.project)
        return TaskTools::outsideProject();
    const Project project = TaskTools::projectNow(context);
    const TaskList list = ProjectTasks::load(project);
    if (list.isEmpty())
        return {.text = project.name + " has no tasks yet. plan_tasks sets its plan.", .summary = "No tasks yet"};
    return {.text = ProjectTasks::listing(list, true), .summary = list.progress(), .outsideContent = list.isFromOutside()};
}
