/*
 * Gathers what the rosters, the inbox and a background read know of one workspace, and makes
 * pages, sidebar groups and things to open from it. Signals of the rosters and the inbox lead
 * through changeSoon() to a single queued update(), which rebuilds the organization and the list
 * of live chats and then emits changed(). Pages aren't stored: page() and groups() make them anew
 * from the present state at each call. Items carry IDs such as "live/3", whose first part tells
 * summon() what to open.
 */
#include "Manager/ManagerDesk.h"

#include "Sessions/Saved/MainChat.h"
#include "Shared/Workspaces/OfWorkspace.h"

static constexpr qsizetype mostDone = 40, mostActivity = 100;

ManagerDesk::ManagerDesk(const Workspace &workspace) :
    workspace_(workspace), agents_(ofWorkspace<AgentRoster>(workspace)), teams_(ofWorkspace<TeamRoster>(workspace)),
    people_(ofWorkspace<PeopleRoster>(workspace)), projects_(ofWorkspace<ProjectRoster>(workspace)),
    routines_(ofWorkspace<RoutineRoster>(workspace)), waiting_(ofWorkspace<InboxWaiting>(workspace))
{
    // Connects each of the given signals of one sender to changeSoon().
    const auto follow = [this](const auto *sender, auto... signal) { (connect(sender, signal, this, &ManagerDesk::changeSoon), ...); };
    follow(agents_.get(), &AgentRoster::agentsChanged, &AgentRoster::ownedChanged, &Roster::isReadChanged);
    follow(teams_.get(), &TeamRoster::teamsChanged, &TeamRoster::ownedChanged, &Roster::isReadChanged);
    follow(people_.get(), &PeopleRoster::peopleChanged, &Roster::isReadChanged);
    follow(projects_.get(), &ProjectRoster::projectsChanged, &Roster::isReadChanged);
    follow(routines_.get(), &RoutineRoster::changed, &Roster::isReadChanged);
    follow(&Inbox::shared(), &Inbox::changed);
    // Called directly, so that the organization and the live chats are there as soon as the desk
    // is made.
    update();
}

// Once a read has succeeded read_ stays set, so a later refresh that fails doesn't empty the pages
// by itself.
bool ManagerDesk::isRead() const
{
    const auto isRead = [](const auto &roster) { return roster->isRead(); };
    return read_ && isRead(agents_) && isRead(teams_) && isRead(people_) && isRead(projects_) && isRead(routines_);
}

void ManagerDesk::refresh()
{
    agents_->refresh();
    teams_->refresh();
    people_->refresh();
    projects_->refresh();
    routines_->refresh();
    set_isReading(true);
    // The workspace is copied into the task, which so needs nothing of the desk while it runs.
    const auto read = [workspace = workspace_] {
        return Workspaces::within(workspace, [] { return ManagerRead::read(QDateTime::currentDateTimeUtc()); });
    };
    reading_ = Errand(read, [this](std::future<ManagerRead> read) {
        troubleWith([&] { read_ = read.get(); }); // else what was read before stays
        set_isReading(false);
        changeSoon();
    });
}

// Only the first call queues an update; those that follow before it runs find the flag set. Three
// rosters that change in a row cause one update().
void ManagerDesk::changeSoon()
{
    if (!std::exchange(isChanging_, true))
        QMetaObject::invokeMethod(this, &ManagerDesk::update, Qt::QueuedConnection);
}

void ManagerDesk::update()
{
    // Cleared before the work, so that a change told during it queues another update and isn't
    // lost.
    isChanging_ = false;
    organization_ = ManagerOrganization::of(agents(), teams_->teams() + teams_->owned(), people_->people(), projects_->projects());
    // A chat that is still at work keeps its number, and so its ID, while a new one gets the next.
    // With 1 for A and 2 for B, and now B and C at work, the list becomes 2 for B and 3 for C. A
    // chat that was destroyed has a null pointer here, so a new one at its old address isn't taken
    // for it.
    QList<Live> live;
    for (Conversation *chat : Inbox::shared().atWork(workspace_.handle)) {
        const auto known = std::ranges::find(live_, chat, [](const Live &one) { return one.chat.data(); });
        live.append(known == live_.end() ? Live{++numbers_, chat} : *known);
    }
    live_ = live;
    // Comes last, since listeners ask for pages at once and must find the new state.
    emit changed();
}

QList<ListedRoutine> ManagerDesk::routines(const QDateTime &now) const
{
    return RoutineListings::ordered(routines_->routines(), now, routines_->handled());
}

ManagerPage ManagerDesk::page(const QString &tab, const QString &chosen, const QDateTime &now) const
{
    using namespace ManagerPages;
    using Status = Project::Status;
    if (!isRead())
        return {};
    const QList<Project> &all = projects_->projects();
    if (tab == "operations.Flow")
        return flow(all, read_->tasks, chosen);
    if (tab == "operations.Active") {
        QList<InboxCard> cards;
        for (const InboxItem &item : waiting_->items()->rows())
            cards.append(item.card);
        return active(read_->chats, cards, now);
    }
    if (tab == "operations.Schedule")
        return schedule(routines(now), now);
    if (tab == "delegate.In Progress") {
        QList<ChatAtWork> chats;
        // A chat may have been destroyed since the last update(); then its pointer is null and it
        // is passed over.
        for (const Live &live : live_)
            if (live.chat)
                chats.append({live.id(), live.chat->name(), live.chat->partner(), !live.chat->approvals()->pending().isEmpty()});
        return inProgress(chats);
    }
    if (tab == "delegate.Done") {
        // Joins the chats that were in turn at the last read with those that are live now, as the
        // read may be older than the latest work.
        QSet<QString> atWork = read_->inTurn;
        for (const Live &live : live_)
            if (live.chat)
                atWork.insert(live.chat->place().chatID());
        return done(read_->chats, atWork, mostDone, now);
    }
    static const QMap<QString, Status> statuses{
        {"projects.Planned", Status::Planned}, {"projects.Active", Status::Active}, {"projects.Archive", Status::Finished}};
    if (statuses.contains(tab))
        return projects(all, statuses[tab], read_->tasks, chosen);
    if (tab == "reports.Summary")
        return summary(*read_, routines(now), waiting_->items()->rowCount(), chosen, now);
    if (tab == "reports.Spending")
        return spending(*read_, agents(), all, chosen);
    if (tab == "reports.Activity")
        return activity(*read_, mostActivity, chosen, now);
    return {};
}

// The rows keep the IDs of the items, by which ManagerPlace::chooseItem() finds an item of the
// page in the sidebar.
static ManagerGroup groupOf(const QString &title, const QList<ManagerItem> &items)
{
    ManagerGroup group{.title = title};
    for (const ManagerItem &item : items)
        group.rows.append({item.title, item.symbol, item.id});
    return group;
}

std::optional<ManagerGroup> ManagerDesk::filters(const QString &tab) const
{
    // Before everything is read the group has no rows, but it is still returned: a value here
    // marks the tab as one whose sidebar narrows the page.
    if (tab == "operations.Flow")
        return groupOf("Stages", isRead() ? ManagerPages::stages(projects_->projects(), read_->tasks) : QList<ManagerItem>());
    if (tab == "reports.Summary" || tab == "reports.Spending")
        return groupOf("Period", ManagerPages::periods());
    if (tab == "reports.Activity")
        return groupOf("Show", ManagerPages::shows());
    return {};
}

QList<ManagerGroup> ManagerDesk::groups(const QString &tab, const QDateTime &now) const
{
    if (const std::optional<ManagerGroup> filters = this->filters(tab))
        return {*filters};
    // Without filters the sidebar lists what the page lists, made with nothing chosen. A request
    // has no page, so its recipients stand in. Empty lists are left out.
    const bool isRequest = tab == "delegate.New Request";
    QList<ManagerGroup> groups;
    for (const ManagerList &list : (isRequest ? ManagerPages::recipients(agents(), teams_->teams()) : page(tab, {}, now)).lists)
        if (!list.items.isEmpty())
            groups.append(groupOf(list.title, list.items));
    return groups;
}

std::optional<Summon> ManagerDesk::summon(const QString &id) const
{
    // "task/a/b" gives the kind "task", the rest "a/b" and the first "a". Kinds whose own ID is
    // all that follows use the rest; a task or a step is opened through the project or session in
    // its first part.
    const QString kind = id.section('/', 0, 0), rest = id.section('/', 1), first = rest.section('/', 0, 0);
    if (rest.isEmpty() || !isRead())
        return {};
    if (kind == "chat") {
        const auto chat = std::ranges::find(read_->chats, rest, &ActiveChat::id);
        return chat == read_->chats.end() ? std::nullopt : std::optional(Summons::chat(chat->place, chat->title));
    }
    if (kind == "live") {
        // Compares the whole ID, as Live::id() includes the "live/".
        const auto live = std::ranges::find(live_, id, &Live::id);
        return live == live_.end() || !live->chat ? std::nullopt : std::optional(Summons::conversation(live->chat));
    }
    if (kind == "wait")
        return Summons::inbox();
    if (kind == "routine")
        return Summons::routines();
    if (kind == "task" || kind == "project")
        return Summons::project(first);
    if (kind == "step" && !first.isEmpty() && first != MainChats::id)
        return Summons::session(first);
    if (kind == "agent")
        return Summons::agent(rest);
    if (kind == "team")
        return Summons::team(rest);
    return {};
}

// An exact match in any list wins over the first item, so the search goes on after that is noted.
// There is no result only when there are no recipients at all.
std::optional<ManagerItem> ManagerDesk::recipient(const QString &id) const
{
    std::optional<ManagerItem> first;
    for (const ManagerList &list : ManagerPages::recipients(agents(), teams_->teams()).lists)
        for (const ManagerItem &item : list.items) {
            if (item.id == id)
                return item;
            if (!first)
                first = item;
        }
    return first;
}

std::optional<Project> ManagerDesk::project(const QString &id) const
{
    return id.startsWith("project/") ? projects_->project(id.section('/', 1)) : std::nullopt;
}

void ManagerDesk::setStatus(Project::Status status, const Project &project, Outcome *outcome)
{
    projects_->setStatus(status, project.handle, outcome);
}
