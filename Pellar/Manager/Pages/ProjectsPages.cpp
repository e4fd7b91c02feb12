#include "Manager/Pages/ManagerPages.h"
#include "Manager/Pages/PageParts.h"
#include "Shared/Profiles/ProfileLook.h"
#include "Staff/Pages/ProfileSide.h"

using namespace PageParts;

static QString facts(const Project &project)
{
    return (project.lead.isEmpty() ? "No lead" : "Led by @" + project.lead) + " · " + ProfileLook::members(project.members.size());
}

static ManagerPage pageOf(const Project &project, const TaskList &tasks)
{
    ManagerPage page{.chips = {chip(project.name, "folder.fill"), chip(facts(project), "person.2")}};
    if (!tasks.isEmpty())
        page.chips.append(chip(tasks.progress(), "checklist"));
    ManagerList planned{.title = "Tasks", .nothing = "Its tasks are listed here once its lead plans them."};
    for (const ProjectTask &task : tasks.planned()) {
        const ProfileItem shown = ProfileItem::of(task);
        planned.items.append({.id = "task/" + project.handle + '/' + QString::number(task.id),
            .symbol = shown.symbol,
            .title = shown.title,
            .detail = shown.detail});
    }
    ManagerList members{.title = "Members", .nothing = "No one is on it yet."};
    for (const ProjectMember &member : project.members)
        members.items.append(
            {.id = "member/" + member.handle, .symbol = "person.fill", .title = '@' + member.handle, .detail = member.part});
    page.lists = {planned, members};
    return page;
}

ManagerPage ManagerPages::projects(const QList<Project> &projects, Project::Status status, const TaskLists &tasks, const QString &chosen)
{
    static const QMap<Project::Status, ManagerList> lists{
        {Project::Status::Planned, {.title = "To Begin", .nothing = "Projects that are agreed but not begun are listed here."}},
        {Project::Status::Active, {.title = "Under Way", .nothing = "The projects under way are listed here."}},
        {Project::Status::Finished, {.title = "Finished", .nothing = "Finished projects are kept here."}},
    };
    ManagerList list = lists[status];
    for (const Project &project : byName(projects)) {
        if (project.status != status)
            continue;
        ManagerItem item{.id = "project/" + project.handle,
            .symbol = status == Project::Status::Finished ? "archivebox.fill" : "folder.fill",
            .title = project.name,
            .detail = facts(project)};
        const TaskList own = tasks.value(project.handle);
        if (item.id == chosen)
            return pageOf(project, own);
        if (const qsizetype planned = own.planned().size()) {
            item.trailing = own.progress();
            item.share = double(own.done()) / planned;
        }
        list.items.append(item);
    }
    return {.chips = {chip(Text::counted(list.items.size(), "project"), "folder.fill")}, .lists = {list}};
}
