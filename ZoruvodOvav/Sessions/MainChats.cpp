#include "Sessions/MainChats.h"

#include "Providers/Cloud/CloudInference.h"
#include "Sessions/Saved/SavedSession.h"
#include "Sessions/Saved/SessionFile.h"

#include <QDir>

// What the chat's file holds; nothing when there is none. A file that isn't a saved session is kept beside the new one, under the name
// that `unreadable` is given.
static std::shared_ptr<const SavedSession> savedIn(const SessionStore &store, QString &unreadable)
{
    const QString file = store.file(MainChats::id);
    const std::shared_ptr<SessionFile> shared = SessionFile::at(file);
    const std::lock_guard lock(shared->writing);
    if (!QFileInfo::exists(file))
        return {};
    try {
        return std::make_shared<const SavedSession>(SavedSession::read(file));
    } catch (const NotASavedSession &) {
        unreadable = SavedSession::setAside(file);
        return {};
    }
}

static QString titleOf(const std::optional<TeamSeat> &seat)
{
    return seat ? seat->team.name + (seat->project ? " project" : " team") + " chat" : QString(MainChats::title);
}

std::shared_ptr<Session> MainChats::open(const Agent &agent, const std::function<QString(const Model &)> &apiKey,
    const CallerContext &context, const std::optional<QString> &folder)
{
    return open(agent, MainChats::folder(agent), {}, apiKey, context, folder);
}

std::shared_ptr<Session> MainChats::open(const Agent &agent, const QString &place, const std::optional<TeamSeat> &seat,
    const std::function<QString(const Model &)> &apiKey, const CallerContext &context, const std::optional<QString> &folder)
{
    if (agent.isDefault())
        throw Failure("Plain sessions have no main chat: one belongs to an agent.");
    std::optional<Model> model = agent.thinksWith();
    if (!model)
        throw Failure(agent.name + " has no model to think with, so its main chat can't start.");
    const SessionStore store(place, Workspaces::current().folder + "/logs");
    QString unreadable;
    const std::shared_ptr<const SavedSession> saved = savedIn(store, unreadable);
    // While the hosted service is away, nobody else carries its chat on: the placeholder would begin it anew.
    if (saved && model->isPlaceholder() && Model{.provider = saved->info.providerName}.isCloud())
        model = CloudInference::text();
    const QString key = apiKey(*model);
    const std::optional<Project> project = seat ? seat->project : std::nullopt;
    Session::New chat{
        .agent = agent,
        .model = *model,
        .apiKey = key,
        .folder = project    ? project->folder
            : saved && !seat ? saved->info.folder // whoever sits in a group chat works where all of it is
                             : agent.folder.value_or(folder.value_or(QDir::homePath())),
        .context = context,
        .store = store,
        .project = project,
        .title = titleOf(seat),
        .saved = saved,
        .main = MainChat{.folder = place, .inbox = seat ? std::nullopt : std::optional(inbox(agent)), .unreadable = unreadable},
        .seat = seat,
    };
    if (!chat.context.usage)
        chat.context.usage = UsageRecord::current();
    return std::make_shared<Session>(chat);
}
