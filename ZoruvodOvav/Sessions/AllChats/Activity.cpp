#include "Sessions/AllChats/Activity.h"

#include "Platform/GrowingFiles.h"
#include "Sessions/Groups/ProjectChats.h"
#include "Sessions/Saved/ActivityLog.h"
#include "Sessions/Saved/ChatRecord.h"
#include "Sessions/Saved/MainChat.h"

#include <QDir>

static QList<ToolStep> latest(QList<ToolStep> steps, const Activity::ToolNames &tools, qsizetype limit)
{
    steps.removeIf([&](const ToolStep &step) { return !step.succeeded || (tools && !tools->contains(step.name)); });
    std::ranges::reverse(steps); // those of the same second, too, begin with the latest
    std::ranges::stable_sort(steps, std::greater(), &ToolStep::at);
    return steps.first(std::min(limit, steps.size()));
}

static QList<ToolStep> stepsOf(const QList<SessionInfo> &infos, const SessionStore &sessions)
{
    QList<ToolStep> steps;
    for (const SessionInfo &info : infos)
        steps += sessions.steps(info.id);
    return steps;
}

static std::optional<ToolStep> step(const QByteArray &line)
{
    if (!ChatRecord::isTool(line))
        return {};
    const std::optional<ChatRecord::Entry> entry = ChatRecord::entry(line);
    if (!entry || entry->kind != ChatRecord::Entry::Kind::Tool)
        return {};
    return ToolStep{.name = entry->tool, .input = entry->input, .summary = entry->text, .succeeded = entry->succeeded, .at = entry->at};
}

static QList<ToolStep> stepsOf(const ChatRecord &record, const QString &session)
{
    static GrowingFiles<ToolStep> records(step);
    QList<ToolStep> steps;
    for (const QString &month : record.months())
        steps += records.entries(record.file(month));
    for (ToolStep &step : steps)
        step.session = session;
    return steps;
}

QList<ToolStep> Activity::ofWorkspace(const Workspace &workspace, const ToolNames &tools, qsizetype limit)
{
    return ActivityLog{workspace.folder + "/logs"}.steps(tools, limit);
}

QList<ToolStep> Activity::ofAgent(const Agent &agent, const ToolNames &tools, qsizetype limit, const SessionStore &sessions)
{
    return latest(stepsOf(sessions.list(agent), sessions) + stepsOf(MainChats::record(agent), MainChats::id), tools, limit);
}

static QList<ToolStep> stepsInChats(const Team &team)
{
    QStringList chats{TeamChats::mainID};
    for (const TeamChatInfo &chat : TeamChats::list(team))
        chats.append(chat.id);
    QList<ToolStep> steps;
    for (const QString &id : chats) {
        const QDir seats(TeamChats::folder(id, team) + "/seats");
        for (const QString &agent : seats.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
            steps += stepsOf(ChatRecord{seats.filePath(agent) + "/record"}, id);
    }
    return steps;
}

QList<ToolStep> Activity::ofTeam(const Team &team, const ToolNames &tools, qsizetype limit)
{
    return latest(stepsInChats(team), tools, limit);
}

QList<ToolStep> Activity::ofProject(const Project &project, const ToolNames &tools, qsizetype limit, const SessionStore &sessions)
{
    QList<ToolStep> steps = stepsInChats(ProjectChats::room(project));
    for (ToolStep &step : steps)
        step.session.reset(); // it names no session of the workspace's
    return latest(steps + stepsOf(sessions.list(project), sessions), tools, limit);
}
