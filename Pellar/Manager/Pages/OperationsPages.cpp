/*
 * Builds the pages about what goes on now, what is due and how far tasks have come. Each is made
 * anew from the lists passed in, and time is measured against the `now` that comes with them. For
 * tasks, `stages` makes the sidebar's rows and `flow` gets the ID of the chosen one back; both go
 * through `stage` and `stageID`, so their titles, numbers and IDs agree.
 */
#include "Manager/Pages/ManagerPages.h"
#include "Manager/Pages/PageParts.h"
#include "Staff/Pages/ProfileSide.h"

using namespace PageParts;
using Status = ProjectTask::Status;

// A chat may be in use and have a question waiting, and then shows in both lists. The chips count
// the same entries that the lists hold.
ManagerPage ManagerPages::active(const QList<ActiveChat> &chats, const QList<InboxCard> &waiting, const QDateTime &now)
{
    ManagerList recent{.title = "Now", .nothing = "The chats something was said in within the past hour are listed here."};
    for (const ActiveChat &chat : chats)
        if (isInUse(chat, now))
            recent.items.append(item(chat, now));
    ManagerList asked{.title = "Waiting on You", .nothing = "What agents are waiting on you to answer is listed here."};
    for (const InboxCard &card : waiting)
        asked.items.append({.id = "wait/" + card.id.toString(QUuid::WithoutBraces).toUpper(),
            .symbol = "hand.raised.fill",
            .title = card.question,
            .detail = card.partner + " · " + card.chat,
            .trailing = ago(card.asked, now)});
    return {.chips = {chip(Text::counted(recent.items.size(), "chat") + " in use", "bolt.fill"),
                chip(QString::number(waiting.size()) + " waiting on you", "hand.raised.fill")},
        .lists = {recent, asked}};
}

ManagerPage ManagerPages::schedule(const QList<ListedRoutine> &routines, const QDateTime &now)
{
    ManagerList today{.title = "Today", .nothing = "The routines due today are listed here."};
    ManagerList later{.title = "Later", .nothing = "The routines due after today are listed here."};
    ManagerList notDue{.title = "Not Due", .nothing = "Routines that are paused or done are listed here."};
    for (const ListedRoutine &listed : routines) {
        const Routine &routine = listed.routine;
        // Days are compared in local time. On a Tuesday, a routine that was due on Monday is still
        // listed under Today, while one due five minutes after midnight is under Later.
        const bool isToday =
            listed.next && listed.next->toLocalTime().date() <= now.toLocalTime().date(); // one that is due waits for its turn
        (isToday              ? today
                : listed.next ? later
                              : notDue)
            .items.append({.id = "routine/" + routine.handle,
                .symbol = routine.isPaused ? "pause.circle" : "clock.arrow.circlepath",
                .title = routine.name,
                .detail = routine.schedule.inWords() + " · " + (routine.agent.isEmpty() ? "Pellar" : '@' + routine.agent),
                .trailing = listed.next ? RoutineListings::when(*listed.next, now)
                    : routine.isPaused  ? "Paused"
                                        : "Done"});
    }
    return {.chips = {chip(Text::counted(routines.size(), "routine"), "clock.arrow.circlepath")}, .lists = {today, later, notDue}};
}

// The one place where these IDs are made; `flow` compares the chosen ID with the same text that
// `stages` gave its row.
static QString stageID(Status status)
{
    return "stage/" + nameOf(status);
}

// The tasks of all projects in one state.
static ManagerList stage(Status status, const QList<Project> &sorted, const ManagerPages::TaskLists &tasks)
{
    // Tasks stay grouped by project, in the order of the projects passed in. A project without an
    // entry in `tasks` counts as one with an empty list.
    ManagerList list{.title = ProfileItem::standing({.status = status}), .nothing = "No tasks here."};
    for (const Project &project : sorted)
        for (const ProjectTask &task : tasks.value(project.handle).planned())
            if (task.status == status)
                list.items.append({.id = "task/" + project.handle + '/' + QString::number(task.id),
                    .symbol = ProfileItem::of(task).symbol,
                    .title = task.title,
                    .detail = (task.owner.isEmpty() ? QString() : '@' + task.owner + " · ") + project.name});
    return list;
}

// Shows a column for each state, or just one list when a state is chosen. An empty or unknown
// choice leaves all columns.
ManagerPage ManagerPages::flow(const QList<Project> &projects, const TaskLists &tasks, const QString &chosen)
{
    const QList<Project> sorted = byName(projects);
    ManagerPage page{.inColumns = true};
    qsizetype count = 0;
    for (const Status status : allValues<Status>()) {
        page.lists.append(stage(status, sorted, tasks));
        count += page.lists.last().items.size();
    }
    // Set before the page is narrowed, so the chip tells the number of tasks in all states even
    // when one is shown.
    page.chips = {chip(Text::counted(count, "task"), "checklist")};
    // The lists were appended in the order of `allValues`, so the index holds only while the
    // states' numbers run from 0 in that same order.
    for (const Status status : allValues<Status>())
        if (chosen == stageID(status))
            return {.chips = page.chips, .lists = {page.lists[int(status)]}};
    return page;
}

QList<ManagerItem> ManagerPages::stages(const QList<Project> &projects, const TaskLists &tasks)
{
    QList<ManagerItem> stages;
    for (const Status status : allValues<Status>()) {
        // Only the title and the number of items are used, so the projects needn't be sorted here.
        const ManagerList list = stage(status, projects, tasks);
        stages.append({.id = stageID(status),
            .symbol = ProfileItem::of(ProjectTask{.status = status}).symbol,
            .title = list.title + " · " + QString::number(list.items.size())});
    }
    return stages;
}
