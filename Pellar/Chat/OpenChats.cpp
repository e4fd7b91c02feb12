#include "Chat/OpenChats.h"

#include "Chat/Composer/Drafts.h"
#include "Shared/FormTexts.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

#include <QPointer>

OpenChats &OpenChats::shared()
{
    // Never let go: chats may still be there while the program ends.
    static OpenChats &chats = *new OpenChats;
    return chats;
}

OpenChats::OpenChats()
{
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::removed, this, [this](const QString &workspace) {
        closeAll(workspace);
        folders_.removeIf([&](const auto &read) { return read.key().first == workspace; }); // the next one of its name has its own staff
    });
}

QList<Conversation *> OpenChats::in(const QString &workspace) const
{
    QList<Conversation *> chats;
    for (Conversation *chat : all_)
        if (chat->workspace().handle == workspace)
            chats.append(chat);
    return chats;
}

static InboxPlace placeOf(const QString &session)
{
    return {.kind = InboxPlace::Kind::Session, .whose = session};
}

QList<Conversation *> OpenChats::of(const QString &session, const QString &workspace) const
{
    QList<Conversation *> chats = in(workspace);
    chats.removeIf([place = placeOf(session)](const Conversation *chat) { return chat->place() != place; });
    return chats;
}

void OpenChats::enter(Conversation *chat)
{
    all_.append(chat);
    for (const auto signal : {&Conversation::isBusyChanged, &Conversation::failureChanged, &Conversation::nameChanged,
             &Conversation::partnerChanged, &Conversation::placeChanged, &Conversation::isTurnChanged})
        connect(chat, signal, this, &OpenChats::changed);
    connect(chat->approvals(), &Approvals::pendingChanged, this, &OpenChats::changed);
    emit changed();
}

void OpenChats::leave(Conversation *chat)
{
    all_.removeOne(chat);
    emit changed();
}

void OpenChats::close(const QString &workspace, const std::function<bool(const ChatDescription &)> &isMeant, const Then &then)
{
    QList<QPointer<Conversation>> meant;
    for (Conversation *chat : in(workspace))
        if (isMeant(chat->description()))
            meant.append(chat);
    const auto left = std::make_shared<qsizetype>(meant.size() + 1);
    const auto ended = [=] {
        if (--*left == 0)
            then();
    };
    for (const QPointer<Conversation> &chat : meant) // the end of one may be the end of others
        chat ? chat->close(ended) : ended();
    ended();
}

void OpenChats::closeSaved(const QString &session, const Workspace &workspace, const Then &then)
{
    close(
        workspace.handle, [place = placeOf(session)](const ChatDescription &chat) { return chat.place == place; }, then);
}

// The chats with "agent/ada", "team/menu" or "project/site", those with agents in the project too.
static std::function<bool(const ChatDescription &)> isWith(const QString &partner)
{
    return [partner](const ChatDescription &chat) {
        return partner == "agent/" + chat.agent || partner == chat.partnerID || partner == "project/" + chat.project;
    };
}

void OpenChats::closeAgents(const QString &handle, const Workspace &workspace, const Then &then)
{
    close(workspace.handle, isWith("agent/" + handle), then);
}

void OpenChats::closeTeams(const QString &handle, const Workspace &workspace, const Then &then)
{
    close(workspace.handle, isWith("team/" + handle), then);
}

void OpenChats::closeProjects(const QString &handle, const Workspace &workspace, const Then &then)
{
    close(workspace.handle, isWith("project/" + handle), then);
}

void OpenChats::closeGone(const QString &kind, const std::optional<RecordFile::Births> &folders, const Workspace &workspace)
{
    if (!folders)
        return;
    const RecordFile::Births before = std::exchange(folders_[{workspace.handle, workspace.folder + '/' + kind}], *folders);
    for (const auto &[handle, birth] : before.asKeyValueRange()) {
        if (folders->contains(handle) && folders->value(handle) == birth)
            continue;
        const QString partner = kind + '/' + handle;
        const auto isMeant = isWith(partner);
        QStringList gone{partner};
        for (const Conversation *chat : in(workspace.handle)) {
            if (!isMeant(chat->description()))
                continue;
            if (chat->place().kind == InboxPlace::Kind::Session) // it is kept among those of the workspace
                gone.append(chat->place().chatID());
            else
                chat->abandon();
        }
        close(workspace.handle, isMeant, [] {});
        Drafts::shared().forget(gone, workspace); // at once: the next one of that name may write already
        FormTexts::shared().forget(kind.left(1).toUpper() + kind.mid(1) + '/' + handle, workspace);
    }
}

void OpenChats::closeAll(const QString &workspace, const Then &then)
{
    close(
        workspace, [](const ChatDescription &) { return true; }, then);
}

void OpenChats::hearSpeakers(const Workspace &workspace)
{
    for (Conversation *chat : in(workspace.handle))
        chat->hearSpeakers();
}
