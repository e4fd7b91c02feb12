#include "Staff/Pages/PersonWork.h"

QString AssignedTask::detail() const
{
    return project.name + " · " + ProfileItem::standing(task);
}

ProfileItem AssignedTask::item() const
{
    QStringList help{task.title, task.detail};
    help.removeAll("");
    return {.title = task.title, .detail = detail(), .symbol = symbol(), .help = help.join('\n'), .opens = project.handle};
}

// Where somebody is a member, by name.
template <class Record>
static QList<Participation> joined(QList<Record> records, const QString &person)
{
    QList<Participation> joined;
    for (const Record &record : records)
        if (const std::optional<ProjectMember> member = record.member(person)) {
            Participation one{.handle = record.handle, .name = record.name, .part = member->part};
            if constexpr (std::is_same_v<Record, Project>)
                one.project = record;
            else
                one.team = record;
            joined.append(one);
        }
    return joined;
}

PersonWork::Read PersonWork::read(const QString &person)
{
    QList<Project> projects = Projects::discover().projects;
    QList<Team> teams = Teams::discover().teams;
    std::ranges::stable_sort(projects, {}, &Project::name);
    std::ranges::stable_sort(teams, {}, &Team::name);
    Read read{.projects = joined(projects, person), .teams = joined(teams, person)};
    for (const Project &project : projects)
        for (const ProjectTask &task : ProjectTasks::read(project).tasks)
            if (task.owner == person)
                read.tasks.append({task, project});
    std::ranges::stable_partition(read.tasks, std::not_fn(&AssignedTask::isDone));
    return read;
}

std::function<ProfileReader::Show()> PersonWork::reading(const Whose &whose)
{
    const auto *person = std::get_if<Person>(&whose);
    return [this, handle = person ? person->handle : QString()]() -> Show { return [this, read = read(handle)] { show(read); }; };
}

void PersonWork::show(const Read &read)
{
    set_tasks(read.tasks);
    set_projects(read.projects);
    set_teams(read.teams);
}
