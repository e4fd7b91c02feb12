#pragma once

#include "Activity/RoutineListings.h"
#include "Manager/ManagerRead.h"
#include "Manager/Pages/ManagerPage.h"
#include "Shared/Chats/InboxCard.h"

// The pages of the window's tabs. What is chosen comes as the ID of a sidebar's row, or empty.
namespace ManagerPages {

// A chat in which an agent works, or waits for the user.
struct ChatAtWork {
    QString id{}; // the item's
    QString name{};
    QString partner{};
    bool isWaiting = false;
};
using TaskLists = QMap<QString, TaskList>; // by the project's handle

// Operations
ManagerPage active(const QList<ActiveChat> &chats, const QList<InboxCard> &waiting, const QDateTime &now);
ManagerPage schedule(const QList<ListedRoutine> &routines, const QDateTime &now);
ManagerPage flow(const QList<Project> &projects, const TaskLists &tasks, const QString &chosen);

// Delegate
ManagerPage recipients(const QList<Agent> &agents, const QList<Team> &teams);
ManagerPage inProgress(const QList<ChatAtWork> &chats);
ManagerPage done(const QList<ActiveChat> &chats, const QSet<QString> &atWork, qsizetype limit, const QDateTime &now);

// Projects
ManagerPage projects(const QList<Project> &projects, Project::Status status, const TaskLists &tasks, const QString &chosen);

// Reports
ManagerPage summary(
    const ManagerRead &read, const QList<ListedRoutine> &routines, qsizetype waiting, const QString &chosen, const QDateTime &now);
ManagerPage spending(const ManagerRead &read, const QList<Agent> &agents, const QList<Project> &projects, const QString &chosen);
ManagerPage activity(const ManagerRead &read, qsizetype limit, const QString &chosen, const QDateTime &now);

// What can be chosen in the sidebar to narrow a page.
QList<ManagerItem> stages(const QList<Project> &projects, const TaskLists &tasks);
QList<ManagerItem> periods();
QList<ManagerItem> shows();

}
