#include "Chat/ChatLibrary.h"

#include "AIs/Keys/AppKeys.h"
#include "Platform/Text.h"
#include "Platform/Trouble.h"
#include "Providers/Providers.h"
#include "Sessions/SavedSessions.h"
#include "Shared/Workspaces/WorkspaceChanges.h"
#include "Tools/ToolContext.h"

static constexpr qsizetype pageSize = 40;

ChatLibrary::ChatLibrary(const std::optional<SessionStore> &store, QObject *parent) : QObject(parent), given_(store)
{
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::entered, this, [this] {
        if (this->store().folder != shown_)
            leave();
    });
}

void ChatLibrary::leave()
{
    refreshing_ = {};
    readingMore_ = {};
    set_isReadingMore(false);
    set_hasMore(false);
    set_isRead(false);
    set_chats({});
    set_problems({});
}

void ChatLibrary::show(QList<SessionInfo> chats)
{
    std::ranges::stable_sort(chats, std::ranges::greater(), &SessionInfo::updated);
    set_chats(chats);
}

void ChatLibrary::refresh()
{
    shown_ = store().folder;
    const qsizetype count = std::max(chats().size(), pageSize);
    refreshing_ = Errand([store = store(), count] { return store.list(count, 0); },
        [this, count](std::future<SessionStore::Page> result) {
            if (chats().size() > count)
                return refresh(); // more were read meanwhile
            const SessionStore::Page page = result.get();
            show(page.sessions);
            set_problems(page.problems);
            set_hasMore(page.hasMore);
            set_isRead(true);
        });
}

void ChatLibrary::more()
{
    if (!hasMore() || isReadingMore())
        return;
    set_isReadingMore(true);
    // Chats saved since the last reading stand before the others, so a page may hold only what is known.
    const auto read = [store = store(), known = chats()] {
        const auto isKnown = [&](const SessionInfo &chat) { return std::ranges::find(known, chat.id, &SessionInfo::id) != known.end(); };
        SessionStore::Page page;
        qsizetype from = known.size();
        do {
            page = store.list(pageSize, from);
            from += pageSize;
        } while (page.hasMore && std::ranges::all_of(page.sessions, isKnown));
        return page;
    };
    readingMore_ = Errand(read, [this](std::future<SessionStore::Page> result) {
        const SessionStore::Page page = result.get();
        QList<SessionInfo> all = chats();
        for (const SessionInfo &chat : page.sessions)
            if (std::ranges::find(chats(), chat.id, &SessionInfo::id) == chats().end())
                all.append(chat);
        show(all);
        QStringList problems = this->problems() + page.problems;
        problems.removeDuplicates();
        set_problems(problems);
        set_hasMore(page.hasMore && !page.sessions.isEmpty());
        set_isReadingMore(false);
    });
}

void ChatLibrary::change(const std::function<void()> &work, const Done &done)
{
    errands_.start(work, [this, done](std::future<void> result) {
        done(troubleWith([&] {
            result.get();
            refresh();
        }));
    });
}

void ChatLibrary::rename(const SessionInfo &chat, const QString &title, const Done &done)
{
    change([store = store(), id = chat.id, title] { store.rename(id, title); }, done);
}

void ChatLibrary::remove(const SessionInfo &chat, const Done &done)
{
    const auto work = [store = store(), id = chat.id, keys = Keys{{AppKeys::store()}}] {
        const ToolContext context{{.permissions = Permissions::load({}, false),
            .ask = [](const ApprovalRequest &) { return ApprovalAnswer(); },
            .apiKey = keys.finder(),
            .usage = UsageRecord::current()}};
        SavedSessions::remove(id, store, context);
    };
    change(work, done);
}

QList<SessionInfo> ChatLibrary::found(const QList<SessionInfo> &chats, const QString &words)
{
    const QStringList wanted = Text::folded(words).simplified().split(' ', Qt::SkipEmptyParts);
    QList<SessionInfo> found;
    for (const SessionInfo &chat : chats) {
        const QString title = wanted.isEmpty() ? QString() : Text::folded(chat.title);
        if (std::ranges::all_of(wanted, [&](const QString &word) { return title.contains(word); }))
            found.append(chat);
    }
    return found;
}

static QString dayOf(const QDateTime &time, const QDate &today)
{
    const qint64 days = time.toLocalTime().date().daysTo(today);
    if (!time.isValid() || days < 1)
        return "Today";
    if (days == 1)
        return "Yesterday";
    return days <= 7 ? "Earlier this week" : Text::partsOfTime(time.toLocalTime(), "yMMMM");
}

QList<ChatLibrary::Day> ChatLibrary::byDay(const QList<SessionInfo> &chats, const QDateTime &now)
{
    QList<Day> days;
    for (const SessionInfo &chat : chats) {
        const QString title = dayOf(chat.updated, now.toLocalTime().date());
        if (days.isEmpty() || days.last().title != title)
            days.append({.title = title});
        days.last().chats.append(chat);
    }
    return days;
}

QString ChatLibrary::with(const SessionInfo &chat, const QList<Agent> &agents, const QList<Project> &projects)
{
    const auto agent = std::ranges::find(agents, chat.agent, &Agent::handle);
    const QString who = chat.agent.isEmpty() ? modelName(chat) : agent == agents.end() ? '@' + chat.agent : agent->name;
    if (chat.project.isEmpty())
        return who;
    const auto project = std::ranges::find(projects, chat.project, &Project::handle);
    return (project == projects.end() ? Project::mark + chat.project : project->name) + " · " + who;
}

QString ChatLibrary::modelName(const SessionInfo &chat)
{
    const std::optional<Model> model = Providers::model(chat.providerName + '/' + chat.model);
    return model ? model->name : chat.model;
}
