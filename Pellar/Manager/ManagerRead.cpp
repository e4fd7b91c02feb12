/*
 * Gathers what the window's pages show into one value: chats and spending first, then tasks, then
 * steps. Chats known to exist are noted before the steps are checked against them, so fewer files
 * need to be looked for.
 */
#include "Manager/ManagerRead.h"

#include "Sessions/AllChats/Activity.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Saved/TurnJournal.h"

#include <QFileInfo>

ManagerRead ManagerRead::read(const QDateTime &now)
{
    // One step more than is kept, to tell whether there are older ones: of 2001 found, the last is
    // taken off below and only its time stays, in `stepBefore`.
    ManagerRead read{.chats = ActiveChats::gather(now, std::chrono::days(7)),
        .spending = PeriodSpending::of(UsageRecord::current().entries(), now),
        .steps = Activity::ofWorkspace(Workspaces::current(), {}, mostSteps + 1)};
    for (const Project &project : Projects::discover().projects)
        if (!read.tasks.contains(project.handle))
            read.tasks[project.handle] = ProjectTasks::read(project);
    if (read.steps.size() > mostSteps)
        read.stepBefore = read.steps.takeLast().at;

    const SessionStore sessions;
    QHash<QString, bool> isThere;
    for (const ActiveChat &chat : read.chats)
        if (chat.place.kind == InboxPlace::Kind::Session)
            isThere[chat.place.whose] = true;
    for (const SessionInfo &chat : TurnJournals::chatsInTurn(sessions)) {
        read.inTurn.insert(InboxPlace{.kind = InboxPlace::Kind::Session, .whose = chat.id}.chatID());
        isThere[chat.id] = true;
    }
    // Each ID is looked up on disk at most once; `isThere` keeps the answer, also a negative one.
    for (ToolStep &step : read.steps) {
        const QString id = step.session.value_or("");
        if (!isThere.contains(id))
            isThere[id] = SavedSession::isID(id) && QFileInfo::exists(sessions.file(id));
        if (!isThere[id])
            step.session.reset();
    }
    return read;
}
