/*
 * Turns the user's choices into what the window shows. Each choosing method changes choice_ or
 * picked_ and calls update(), which also runs when the desk reports a change. It first drops a
 * chosen row that no longer exists, then sets the observed properties and fills the sidebar, and
 * then the chart or the page's lists. The order matters, because later steps read properties that
 * earlier ones set. Opening and sending go ahead only while the main window shows the same
 * workspace.
 */
#include "Manager/ManagerPlace.h"

#include "Manager/Pages/PageParts.h"
#include "Platform/DataFolder.h"
#include "Shared/Workspaces/OfWorkspace.h"

using Status = Project::Status;

// The names are what `moves` offers and what move() looks up again, so each must stand for one
// status.
static const QList<std::pair<Status, QString>> &allMoves()
{
    static const QList<std::pair<Status, QString>> all{
        {Status::Planned, "Planned"}, {Status::Active, "Active"}, {Status::Finished, "Archive"}};
    return all;
}

ManagerPlace::ManagerPlace(const Workspace &workspace) :
    desk_(workspace), request_(workspace), activeChats_(ofWorkspace<ActiveChats>(workspace))
{
    connect(&desk_, &ManagerDesk::changed, this, &ManagerPlace::update);
    // The desk's own first update ran in its constructor, before this connection, so the place has
    // to fill itself once.
    update();
}

ManagerTab ManagerPlace::tabNamed(const QString &id)
{
    const ManagerSection *section = ManagerSection::named(id.section('.', 0, 0));
    // Without a section the iterator is a mere placeholder; the next line tests the section first
    // and then doesn't touch it.
    const auto tab = section ? std::ranges::find(section->tabs, id, &ManagerTab::id) : QList<ManagerTab>::const_iterator();
    return section && tab != section->tabs.end() ? *tab : ManagerTab();
}

// The section in which a page of its own is drawn: the chart.
static bool isChart(const ManagerChoice &choice)
{
    return choice.section == "organization";
}

// The tab where a request is written.
static bool isRequest(const ManagerTab &tab)
{
    return tab.id == "delegate.New Request";
}

void ManagerPlace::update()
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    const ManagerTab &tab = choice_.tab();
    // The chart's groups come from the organization, and only once everything is read; other tabs
    // ask the desk.
    const QList<ManagerGroup> groups = !isChart(choice_) ? desk_.groups(tab.id, now)
        : desk_.isRead()                                 ? desk_.organization().groups(tab.name)
                                                         : QList<ManagerGroup>();
    // The chosen row says what the sidebar says by now, and is let go with what it stood for.
    if (const auto chosen = choice_.rows.find(tab.id); chosen != choice_.rows.end() && desk_.isRead()) {
        // A node can be chosen in the chart without having a row in the sidebar, so being in the
        // organization is enough to keep it. Before everything is read nothing is dropped, as
        // groups that are still missing would look like rows that are gone.
        bool isThere = isChart(choice_) && desk_.organization().node(chosen->id);
        for (const ManagerGroup &group : groups)
            for (const ManagerRow &row : group.rows)
                if (row.id == chosen->id) {
                    *chosen = row;
                    isThere = true;
                }
        if (!isThere) {
            // Told before the row is erased, since its title is taken from there.
            if (isRequest(tab))
                request_.loseRecipient(chosen->title);
            choice_.rows.erase(chosen);
        }
    }

    // this->row() still has what the last update set. When the row differs, the mark on this tab's
    // page is let go, and `marked` falls back to the row. So this has to come before set_row().
    const QString row = choice_.rowID();
    if (row != this->row())
        picked_.remove(tab.id);
    const ManagerSection *section = ManagerSection::named(choice_.section);
    QStringList trail{section->name, tab.name}, tabs, moves;
    if (!row.isEmpty())
        trail.append(choice_.row()->title);
    for (const ManagerTab &one : section->tabs)
        tabs.append(one.id);
    // For a project that is active this leaves "Planned" and "Archive".
    if (const std::optional<Project> project = section->id == "projects" ? desk_.project(row) : std::nullopt)
        for (const auto &[status, name] : allMoves())
            if (status != project->status)
                moves.append(name);

    // The pointer leads into the table itself, so its distance from the start is the index:
    // "delegate" is the third and gives 2.
    set_section(section - ManagerSection::all().constData());
    set_tabs(tabs);
    // showChart() reads row() to narrow the roles, so it is set before that is called.
    set_row(row);
    set_marked(picked_.value(tab.id, row));
    // Needs the new mark, hence after set_marked().
    set_canOpen(summon(marked()).has_value());
    set_moves(moves);
    set_recipient(desk_.isRead() ? desk_.recipient(row) : std::nullopt);
    QList<std::pair<ShownGroup, QList<ManagerRow>>> listed;
    // The tab is part of the ID, as in "operations.Flow/Stages", so groups with the same title on
    // two tabs have separate rows, and a view's place in one isn't lost to the other.
    for (const ManagerGroup &group : groups)
        listed.append({{.id = tab.id + '/' + group.title, .title = group.title}, group.rows});
    groups_.show(listed);
    isChart(choice_) ? showChart() : showPage(now);
    set_trail(trail);
    set_tab(tab); // the page is there when its view comes
    set_isRead(desk_.isRead());
}

void ManagerPlace::showPage(const QDateTime &now)
{
    const QString tab = choice_.tab().id;
    const ManagerPage page = desk_.page(tab, choice_.rowID(), now);
    QList<std::pair<ShownGroup, QList<ManagerItem>>> lists;
    for (const ManagerList &list : page.lists) {
        const QString count = list.isCounted && !list.items.isEmpty() ? " · " + QString::number(list.items.size()) : QString();
        // The ID takes the plain title. When the count goes from "· 2" to "· 3" only the heading
        // changes, and the list keeps its rows object.
        lists.append({{.id = tab + '/' + list.title, .title = list.title.toUpper() + count, .nothing = list.nothing}, list.items});
    }
    set_chips(page.chips);
    set_inColumns(page.inColumns);
    lists_.show(lists);
}

void ManagerPlace::showChart()
{
    const ManagerOrganization &organization = desk_.organization();
    const auto counts = organization.counts();
    set_chips({PageParts::chip(Text::counted(counts.agents, "agent"), "person.badge.gearshape.fill"),
        PageParts::chip(Text::counted(counts.teams, "team"), "person.3"),
        PageParts::chip(Text::counted(counts.humans, "human"), "person.fill")});
    const QString tab = choice_.tab().name;
    if (tab == "Tree")
        return tree_.show(organization.tree());
    QList<std::pair<ShownGroup, QList<OrgNode>>> groups;
    const QList<ManagerOrganization::Group> &all = tab == "Teams" ? organization.teams : organization.roles;
    // Only a row that is the head of a role narrows the chart to that role. With any other row, or
    // none, all groups are shown.
    const bool isNarrowed =
        tab == "Roles" && std::ranges::any_of(all, [&](const ManagerOrganization::Group &group) { return group.head.id == row(); });
    for (const ManagerOrganization::Group &group : all)
        if (!isNarrowed || group.head.id == row())
            groups.append({{.id = group.head.id,
                               .title = group.head.title.toUpper() + " · " + QString::number(group.members.size()),
                               .head = QVariant::fromValue(group.head)},
                group.members});
    (tab == "Teams" ? teams_ : roles_).show(groups);
}

// The ID must be a known section's, as update() uses the section it finds without a check.
void ManagerPlace::chooseSection(const QString &id)
{
    choice_.section = id;
    update();
}

// Remembered for the present section, so the tab should be one of its own; with another's ID tab()
// would fall back to the first.
void ManagerPlace::chooseTab(const QString &id)
{
    choice_.tabs[choice_.section] = id;
    update();
}

void ManagerPlace::chooseRow(const ManagerRow &row)
{
    // The draft is told of every choice on this tab, also when the click lets go of the row.
    if (isRequest(choice_.tab()))
        request_.chooseRecipient();
    if (choice_.rowID() == row.id)
        choice_.rows.remove(choice_.tab().id);
    else
        choice_.rows[choice_.tab().id] = row;
    update();
}

// Where the sidebar lists the same things as the page, choosing one there and here is the same. Where it narrows the page, one is marked.
void ManagerPlace::chooseItem(const ManagerItem &item)
{
    hit(item.id);
    const QString tab = choice_.tab().id;
    // An item that the sidebar lists becomes the chosen row. On a tab with filters, or when the
    // sidebar doesn't have the item, it is only marked on the page: in "reports.Spending" the
    // chosen period stays while an item is marked.
    if (!desk_.filters(tab))
        for (const ManagerGroup &group : desk_.groups(tab, QDateTime::currentDateTimeUtc()))
            if (std::ranges::find(group.rows, item.id, &ManagerRow::id) != group.rows.end())
                return chooseRow({item.title, item.symbol, item.id});
    if (picked_.value(tab) == item.id)
        picked_.remove(tab);
    else
        picked_[tab] = item.id;
    update();
}

void ManagerPlace::chooseNode(const OrgNode &node)
{
    hit(node.id);
    chooseRow({node.title, node.symbol(), node.id});
}

// The chart's nodes are looked up in the organization, while the desk reads the IDs of other tabs
// by their kind.
std::optional<Summon> ManagerPlace::summon(const QString &id) const
{
    if (!isChart(choice_))
        return desk_.summon(id);
    const std::optional<OrgNode> node = desk_.isRead() ? desk_.organization().node(id) : std::nullopt;
    return node ? node->summon() : std::nullopt;
}

// Not a mere question: when it returns true it has also told the user through wasElsewhere(). So
// callers ask it last, once there is something to open or send.
bool ManagerPlace::isAbroad()
{
    const Workspace shown = Workspaces::shown();
    if (shown.handle == desk_.workspace().handle)
        return false;
    const Workspace own =
        Workspaces::named(desk_.workspace().handle, DataFolder::path()).value_or(desk_.workspace()); // it may have a new name
    emit wasElsewhere("The main window is showing " + shown.name + ". Go into " + own.name + " there first, then open this again.");
    return true;
}

void ManagerPlace::open(const QString &id)
{
    const std::optional<Summon> wanted = summon(id);
    if (wanted && !isAbroad())
        Summons::shared().ask(*wanted);
}

void ManagerPlace::move(const QString &to, Outcome *outcome)
{
    // The project is copied and the move found before the row is let go, because row() is empty
    // after update(). The row goes first since the project is about to leave this tab for another
    // status.
    const std::optional<Project> project = desk_.project(row());
    const auto move = std::ranges::find(allMoves(), to, &std::pair<Status, QString>::second);
    if (!project || move == allMoves().end())
        return;
    choice_.rows.remove(choice_.tab().id);
    update();
    desk_.setStatus(move->first, *project, outcome);
}

void ManagerPlace::sendRequest()
{
    if (!recipient() || isAbroad())
        return;
    // "team/7" gives the kind Team and the ID "7"; whatever has another prefix is taken as an
    // agent.
    const auto kind = recipient()->id.startsWith("team/") ? PersonnelChoice::Kind::Team : PersonnelChoice::Kind::Agent;
    request_.send({kind, recipient()->id.section('/', 1)}, recipient()->title);
}
