#include "Hub/CommsList.h"

#include "Chat/OpenChats.h"
#include "Markdown/Markdown.h"
#include "Sessions/Saved/MainChat.h"
#include "Sessions/Saved/SessionStore.h"
#include "Shared/Chats/InboxPlace.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <ranges>

CommsList::CommsList(const Workspace &workspace, ChatSeen &seen) : SortedList(nullptr), workspace_(workspace), seen_(seen)
{
    connect(&seen_, &ChatSeen::changesChanged, this, &CommsList::update);
    connect(this, &CommsList::filterChanged, this, &CommsList::update);
}

// The latest line that somebody said.
static QString said(const QList<ChatRecord::Entry> &entries)
{
    using Kind = ChatRecord::Entry::Kind;
    static const QRegularExpression lineEnd("[\\n\\v\\f\\r\\x{85}\\x{2028}\\x{2029}]");
    for (const ChatRecord::Entry &entry : entries | std::views::reverse) {
        const QStringList lines = entry.text.split(lineEnd, Qt::SkipEmptyParts);
        if ((entry.kind != Kind::Prompt && entry.kind != Kind::Reply) || lines.isEmpty())
            continue;
        const QString line = Markdown::plain(Text::trimmedOfSpaces(lines.first()));
        const QString shown = Text::isLongerThan(line, 90) ? Text::first(line, 89) + "…" : line;
        return (entry.kind == Kind::Prompt ? "You: " : entry.from.isEmpty() ? "" : '@' + entry.from + ": ") + shown;
    }
    return {};
}

CommsList::Chats CommsList::chats(const Chats &known)
{
    const SessionStore store;
    const QDateTime changed = QFileInfo(store.folder).lastModified();
    if (changed.isValid() && changed == known.changed)
        return known;
    // What is saved in the same moment may leave the folder's time as it is.
    const bool rests = changed.secsTo(QDateTime::currentDateTime()) > 1;
    Chats chats{.changed = rests ? changed : QDateTime()};
    for (const SessionInfo &session : store.list())
        if (session.project.isEmpty())
            chats.latest[session.agent] = std::max(chats.latest.value(session.agent), session.updated);
    return chats;
}

// A chat's record is only read when something was said there since the last time.
CommsList::Found CommsList::read(const Found &known)
{
    Found found{.chats = chats(known.chats)};
    const AgentCatalog catalog = Agents::discover();
    for (const Agent &agent : catalog.agents + catalog.withoutModel) {
        if (!agent.isIndependent())
            continue;
        const std::optional<SessionInfo> main = MainChats::info(agent);
        Read read{.agent = agent, .main = main ? main->updated : QDateTime(), .latest = found.chats.latest.value(agent.handle)};
        const auto before =
            std::ranges::find_if(known.agents, [&](const Read &one) { return one.agent.handle == agent.handle && one.main == read.main; });
        if (before != known.agents.end())
            read.said = before->said;
        else if (main)
            read.said = said(MainChats::record(agent).latest(8, 0));
        read.latest = std::max(read.latest, read.main);
        found.agents.append(read);
    }
    std::ranges::sort(found.agents, {}, [](const Read &read) { return read.agent.handle; });
    return found;
}

void CommsList::refresh()
{
    reading_ = Errand([workspace = workspace_, known = found_] { return Workspaces::within(workspace, [&] { return read(known); }); },
        [this](std::future<Found> found) {
            found_ = found.get();
            set_count(found_.agents.size());
            set_isRead(true);
            set_now(QDateTime::currentDateTimeUtc());
            update();
        });
}

void CommsList::update()
{
    const ChatSeen::Kept &seen = seen_.kept(workspace_);
    QSet<QString> atWork; // what is said there is saved later
    for (const Conversation *chat : OpenChats::shared().in(workspace_.handle))
        if (chat->isAtWork() && chat->description().project.isEmpty())
            atWork.insert(chat->description().agent);
    QList<CommsContact> contacts;
    for (const Read &read : found_.agents) {
        const Agent &agent = read.agent;
        const QDateTime latest = atWork.contains(agent.handle) ? now() : read.latest;
        if (filter() == Active && !agent.isChiefOfStaff && !(latest.isValid() && latest.secsTo(now()) <= 3600))
            continue;
        const QString chat = InboxPlace{InboxPlace::Kind::AgentMain, agent.handle}.chatID();
        // Files know the time to the second.
        const bool isNew = read.main.isValid() && read.main.toSecsSinceEpoch() > seen.seen.value(chat, seen.since).toSecsSinceEpoch();
        contacts.append({.handle = agent.handle,
            .agent = agent,
            .said = read.said,
            .updated = latest,
            .isWaiting = isNew && !seen_.isWatched(chat, workspace_)});
    }
    const auto name = [](const CommsContact &contact) { return contact.agent.name; };
    const auto texts = [](const CommsContact &contact) { return QStringList{contact.agent.name, contact.handle, contact.agent.role}; };
    contacts = ListOrder::listed(contacts, order(), wanted(), name, texts);
    std::ranges::stable_partition(contacts, [](const CommsContact &contact) { return contact.agent.isChiefOfStaff; });
    rows_.show(contacts);
}

QString CommsList::when(const QDateTime &at, const QDateTime &now)
{
    const qint64 ago = at.secsTo(now);
    return ago < 60 ? "now" : Text::relativeTime(std::chrono::seconds(-ago), Text::Width::Short);
}
