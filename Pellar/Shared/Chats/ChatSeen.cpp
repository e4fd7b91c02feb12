#include "Shared/Chats/ChatSeen.h"

#include "Formats/Dates.h"
#include "Platform/Json.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

#include <QFileInfo>

ChatSeen &ChatSeen::shared()
{
    static ChatSeen seen;
    return seen;
}

ChatSeen::ChatSeen()
{
    connect(
        &WorkspaceChanges::shared(), &WorkspaceChanges::removed, this, [this](const QString &workspace) { records_.remove(workspace); });
}

static std::optional<ChatSeen::Kept> decoded(const Json &json)
{
    const std::optional<QDateTime> since = Dates::read(JsonObject::text(json, "since").value_or(""));
    const Json *seen = JsonObject::member(json, "seen");
    const auto times = seen ? JsonObject::table(*seen) : std::nullopt;
    if (!since || !times)
        return {};
    ChatSeen::Kept kept{.since = *since};
    for (const auto &[chat, text] : times->asKeyValueRange()) {
        const std::optional<QDateTime> time = Dates::read(text);
        if (!time)
            return {};
        kept.seen[chat] = *time;
    }
    return kept;
}

void ChatSeen::Record::write()
{
    if (!QFileInfo::exists(folder))
        return; // the workspace was deleted while its chat stayed open
    Json seen = Json::object();
    for (const auto &[chat, time] : kept.seen.asKeyValueRange())
        seen[chat.toStdString()] = Dates::written(time);
    file.write({{"since", Dates::written(kept.since)}, {"seen", seen}});
}

ChatSeen::Record &ChatSeen::record(const Workspace &workspace, const QDateTime &now)
{
    const auto known = records_.find(workspace.handle);
    if (known != records_.end())
        return *known;
    Record record{.folder = workspace.folder, .file = KeptFile(workspace.folder + "/comms.json")};
    const std::optional<Kept> kept = record.file.read(decoded);
    record.kept = kept.value_or(Kept{.since = now});
    if (!kept)
        record.write();
    return *records_.insert(workspace.handle, record);
}

const ChatSeen::Kept &ChatSeen::kept(const Workspace &workspace, const QDateTime &now)
{
    return record(workspace, now).kept;
}

void ChatSeen::look(const QString &chat, const Workspace &workspace, const QDateTime &now)
{
    Record &record = this->record(workspace, now);
    record.kept.seen[chat] = now;
    record.write();
    set_changes(changes() + 1);
}

void ChatSeen::watch(const QString &chat, const Workspace &workspace, bool isShown)
{
    const std::pair key(workspace.handle, chat);
    const int count = watched_.value(key) + (isShown ? 1 : -1);
    if (count > 0)
        watched_[key] = count;
    else
        watched_.remove(key);
}

bool ChatSeen::isWatched(const QString &chat, const Workspace &workspace) const
{
    return watched_.contains({workspace.handle, chat});
}
