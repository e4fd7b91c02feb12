#include "Manager/ManagerRead.h"

#include "Sessions/Saved/Activity.h"

ManagerRead ManagerRead::read(const QDateTime &now)
{
    ManagerRead read{.chats = ActiveChats::gather(now, std::chrono::days(7)),
        .spending = Spending::of(UsageRecord::current().entries(), now),
        .steps = Activity::ofWorkspace(Workspaces::current(), {}, mostSteps + 1)};
    for (const Project &project : Projects::discover().projects)
        if (!read.tasks.contains(project.handle))
            read.tasks[project.handle] = ProjectTasks::read(project);
    if (read.steps.size() > mostSteps)
        read.stepBefore = read.steps.takeLast().at;
    return read;
}
