#include "Sessions/AllChats/AgentsChats.h"

#include "Platform/Files.h"
#include "Records/ProjectTask.h"
#include "Records/Routine.h"
#include "Sessions/Groups/ProjectChats.h"
#include "Sessions/Saved/MainChat.h"
#include "Sessions/Saved/SessionFile.h"
#include "Sessions/Saved/SessionStore.h"

#include <QFileInfo>

static void removeSeat(const QString &seat)
{
    if (!QFileInfo::exists(seat))
        return;
    const std::shared_ptr<SessionFile> shared = SessionFile::at(SessionStore(seat).file(MainChats::id));
    const std::lock_guard lock(shared->writing);
    Files::trash(seat);
    ++shared->removals; // a chat that has it open writes nothing more there
}

// Whoever does its open tasks next begins them in a session of their own.
static void leaveTasks(const Agent &agent, const Project &project, const SessionStore &store)
{
    const std::lock_guard lock(ProjectTasks::changing);
    const TaskList before = ProjectTasks::read(project);
    TaskList list = before;
    for (ProjectTask &task : list.tasks) {
        if (task.status == ProjectTask::Status::Done)
            continue;
        if (task.owner == agent.handle)
            task.owner.clear();
        if (const std::optional<SessionInfo> session = store.info(task.session); session && session->agent == agent.handle)
            task.session.clear();
    }
    if (list != before)
        ProjectTasks::write(list, project);
}

QStringList AgentsChats::remove(const Agent &agent)
{
    Routines::pauseWithout('@' + agent.handle, Routines::done(agent, Routines::discover().routines));
    QStringList gone;
    const SessionStore store;
    for (const SessionInfo &thread : store.list(agent)) {
        store.remove(thread.id);
        gone.append(thread.id);
    }
    QList<Team> rooms = Teams::discover().teams;
    for (const Project &project : Projects::discover().projects) {
        rooms.append(ProjectChats::room(project));
        leaveTasks(agent, project, store);
    }
    for (const Team &room : rooms) {
        QStringList chats{TeamChats::mainID};
        for (const TeamChatInfo &chat : TeamChats::list(room))
            chats.append(chat.id);
        for (const QString &chat : chats)
            removeSeat(TeamChats::folder(chat, room) + "/seats/" + agent.handle);
    }
    return gone;
}
