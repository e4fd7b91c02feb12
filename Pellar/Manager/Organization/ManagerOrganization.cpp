/*
 * Sorts a workspace's agents, teams and people into the chart's parts, and lays these out as a
 * tree, as sidebar rows and as counts. `of` sorts the records by name once, so that the parts
 * built from them keep that order. The other methods only read the parts. A node's ID tells where
 * it stands, so the same agent has one under a team, "team/web/ada", and another under a role,
 * "role/Designer/ada"; `node` finds either again.
 */
#include "Manager/Organization/ManagerOrganization.h"

#include "Manager/Pages/PageParts.h"
#include "Shared/Profiles/ProfileLook.h"
#include "Staff/TeamMember.h"

#include <set>

using PageParts::byName;
using Who = OrgNode::Who;

static constexpr auto humansTitle = "Humans";

// The first record with the handle, as a copy, or nothing.
template <class Record>
static std::optional<Record> find(const QString &handle, const QList<Record> &records)
{
    const auto found = std::ranges::find(records, handle, &Record::handle);
    return found == records.end() ? std::nullopt : std::optional(*found);
}

// Empty texts are dropped first, so that no separator stands alone: "Lead" and "" give "Lead".
static QString joined(QStringList texts)
{
    texts.removeAll("");
    return texts.join(" · ");
}

static OrgNode nodeOf(const Agent &agent, const QString &id, const QString &detail)
{
    return {.id = id, .who = Who::Agent, .title = agent.name, .detail = detail, .agent = agent};
}

static OrgNode nodeOf(const Person &person, const QString &id, const QString &detail)
{
    return {.id = id, .who = Who::Person, .title = person.name, .detail = detail, .person = person};
}

// What an agent does, and the project that it belongs to.
static QString detailOf(const Agent &agent, const QList<Project> &projects)
{
    if (agent.isIndependent())
        return agent.role;
    // Of several projects, the one that comes first in `projects` is named, whatever the order in
    // the agent's own list. When none is found, the detail is made without a project.
    const auto own = std::ranges::find_if(projects, [&](const Project &project) { return agent.projects.contains(project.handle); });
    return TeamMember::detail(agent, own == projects.end() ? std::nullopt : std::optional(*own));
}

// Turns a team into a head and its members. A handle is looked for among the agents first, then
// among the people; when neither has it, the member stays in the chart as `Gone` instead of
// vanishing from it.
static ManagerOrganization::Group groupOf(
    const Team &team, const QList<Agent> &agents, const QList<Person> &people, const QList<Project> &projects)
{
    const QString ledBy = team.lead.isEmpty() ? QString() : "led by @" + team.lead, id = "team/" + team.handle;
    ManagerOrganization::Group group{.head = {.id = id,
                                         .who = Who::Team,
                                         .title = team.name,
                                         .detail = joined({ProfileLook::members(team.members.size()), ledBy}),
                                         .team = team}};
    QList<ProjectMember> members = team.members;
    // Brings the lead to the front; the stable kind leaves the others in the team's order.
    std::ranges::stable_partition(members, [&](const ProjectMember &member) { return member.handle == team.lead; });
    for (const ProjectMember &member : members) {
        // A lead whose part is "Design" gets "Lead · Design". For a person this takes the place of
        // the role, which shows only when there is neither.
        const QString own = id + '/' + member.handle, part = joined({member.handle == team.lead ? "Lead" : "", member.part});
        if (const std::optional<Agent> agent = find(member.handle, agents))
            group.members.append(nodeOf(*agent, own, joined({detailOf(*agent, projects), part})));
        else if (const std::optional<Person> person = find(member.handle, people))
            group.members.append(nodeOf(*person, own, part.isEmpty() ? person->role : part));
        else
            group.members.append({.id = own, .who = Who::Gone, .title = '@' + member.handle, .detail = "No one has this handle now"});
    }
    return group;
}

// Each agent lands in exactly one group, which `counts` relies on. Named roles come first, then
// agents without one, then all people in a single group.
static QList<ManagerOrganization::Group> rolesOf(const QList<Agent> &agents, const QList<Person> &people)
{
    // Roles that `Text::isBefore` ranks as equal are told apart by plain comparison. Without that
    // the set would take two different spellings for one, and the agents with the second would
    // match no group below.
    const auto isBefore = [](const QString &left, const QString &right) {
        return Text::isBefore(left, right) || (!Text::isBefore(right, left) && left < right);
    };
    std::set<QString, decltype(isBefore)> roles(isBefore);
    bool isAnyWithout = false;
    for (const Agent &agent : agents)
        if (agent.role.isEmpty())
            isAnyWithout = true;
        else
            roles.insert(agent.role);
    // The empty role is kept out of the set and added behind it, since it would otherwise be
    // sorted among the named ones.
    QStringList all(roles.begin(), roles.end());
    if (isAnyWithout)
        all.append("");
    QList<ManagerOrganization::Group> groups;
    const auto begin = [&](const QString &title) { groups.append({.head = {.id = "role/" + title, .title = title}}); };
    for (const QString &role : all) {
        begin(role.isEmpty() ? "No Role" : role);
        for (const Agent &agent : agents)
            if (agent.role == role)
                groups.last().members.append(nodeOf(agent, groups.last().head.id + '/' + agent.handle, '@' + agent.handle));
    }
    // The loop after this appends to the last group, so the group must be begun first; without
    // people neither happens.
    if (!people.isEmpty())
        begin(humansTitle);
    for (const Person &person : people)
        groups.last().members.append(nodeOf(person, groups.last().head.id + '/' + person.handle, person.role));
    return groups;
}

// The lists may come in any order. Without a record of the user, `you` stays the plain node titled
// "You".
ManagerOrganization ManagerOrganization::of(
    const QList<Agent> &agents, const QList<Team> &teams, const QList<Person> &people, const QList<Project> &projects)
{
    const QList<Agent> sortedAgents = byName(agents);
    const QList<Person> sortedPeople = byName(people);
    ManagerOrganization organization{.you = {.id = "you", .title = "You"}, .roles = rolesOf(sortedAgents, sortedPeople)};
    for (const Team &team : byName(teams))
        organization.teams.append(groupOf(team, sortedAgents, sortedPeople, projects));
    for (const Agent &agent : sortedAgents) {
        const OrgNode node = nodeOf(agent, "agent/" + agent.handle, detailOf(agent, projects));
        // The first Chief of Staff by name is kept. This is asked before the teams are, so a Chief
        // of Staff on no team doesn't end up in `loose`.
        if (agent.isChiefOfStaff)
            organization.chief = organization.chief.value_or(node);
        else if (std::ranges::none_of(teams, [&](const Team &team) { return team.member(agent.handle).has_value(); }))
            organization.loose.append(node);
    }
    bool isYouKnown = false;
    for (const Person &person : sortedPeople) {
        if (!person.isYou) {
            organization.humans.append(nodeOf(person, "person/" + person.handle, person.role));
        } else if (!std::exchange(isYouKnown, true)) {
            organization.you = nodeOf(person, "you", joined({person.role, "You"}));
            organization.you.who = Who::You;
        }
    }
    return organization;
}

// Lists the nodes in the order of the chart's rows, each one directly before those below it. Below
// the user, `carriesOn` has one entry fewer than the depth, as the row's own level is told by
// `isLast`.
QList<OrgPlace> ManagerOrganization::tree() const
{
    QList<OrgPlace> tree;
    const auto add = [&](const OrgNode &node, int depth, bool isLast, const QList<bool> &carriesOn) {
        tree.append({.id = node.id, .node = node, .depth = depth, .isLast = isLast, .carriesOn = carriesOn});
    };
    add(you, 0, true, {});
    const bool isChiefLast = humans.isEmpty();
    if (chief)
        add(*chief, 1, isChiefLast, {});
    // Those below the Chief of Staff; without one they are below the user, with the humans behind them.
    const int depth = chief ? 2 : 1;
    // The chief's line goes on past the teams when humans follow. Take a chief, two teams, no
    // loose agents and one human: the second team has depth 2, `isLast` and {true}, and its
    // members have depth 3 and {true, false}.
    const QList<bool> above = chief ? QList<bool>{!isChiefLast} : QList<bool>();
    // Whether the teams and loose agents are the end of their level. Without a chief they share
    // depth 1 with the humans, who come after them.
    const bool isEndBelow = chief || humans.isEmpty();
    for (qsizetype at = 0; at < teams.size(); ++at) {
        const bool isLast = isEndBelow && loose.isEmpty() && at == teams.size() - 1;
        add(teams[at].head, depth, isLast, above);
        for (qsizetype member = 0; member < teams[at].members.size(); ++member)
            add(teams[at].members[member], depth + 1, member == teams[at].members.size() - 1, above + QList<bool>{!isLast});
    }
    for (qsizetype at = 0; at < loose.size(); ++at)
        add(loose[at], depth, isEndBelow && at == loose.size() - 1, above);
    for (qsizetype at = 0; at < humans.size(); ++at)
        add(humans[at], 1, at == humans.size() - 1, {});
    return tree;
}

// Looks in the tree first, then among the members of the roles. The head of a role isn't looked
// at, so an ID such as "role/Designer" gives nothing.
std::optional<OrgNode> ManagerOrganization::node(const QString &id) const
{
    for (const OrgPlace &place : tree())
        if (place.id == id)
            return place.node;
    for (const Group &role : roles)
        for (const OrgNode &member : role.members)
            if (member.id == id)
                return member;
    return {};
}

// Counts from the roles, because an agent may be on several teams but has one role. The user
// counts among the humans if there is a record.
ManagerOrganization::Counts ManagerOrganization::counts() const
{
    Counts counts{0, teams.size(), 0};
    for (const Group &role : roles)
        for (const OrgNode &member : role.members)
            ++(member.who == Who::Agent ? counts.agents : counts.humans);
    return counts;
}

// A row carries its node's ID, by which `node` finds what was chosen. A tab with another name than
// the three below gets no groups.
QList<ManagerGroup> ManagerOrganization::groups(const QString &tab) const
{
    const auto row = [](const OrgNode &node, const QString &title) { return ManagerRow{title, node.symbol(), node.id}; };
    const auto withDetail = [&](const OrgNode &node) { return row(node, node.title + Text::following(", ", node.detail)); };
    ManagerGroup leadership{"Leadership", {row(you, "You")}}, allTeams{"Teams"}, onNoTeam{"On No Team"}, others{humansTitle}, all{"Roles"};
    if (chief)
        leadership.rows.append(withDetail(*chief));
    for (const Group &team : teams)
        allTeams.rows.append(row(team.head, team.head.title));
    for (const OrgNode &agent : loose)
        onNoTeam.rows.append(withDetail(agent));
    for (const OrgNode &human : humans)
        others.rows.append(row(human, human.title));
    for (const Group &role : roles)
        all.rows.append({role.head.title, role.head.title == humansTitle ? "person.fill" : "person.text.rectangle", role.head.id});
    QList<ManagerGroup> groups;
    if (tab == "Tree")
        groups = {leadership, allTeams, onNoTeam, others};
    if (tab == "Teams")
        groups = {allTeams};
    if (tab == "Roles")
        groups = {all};
    // Leaves out headings with nothing under them, such as "On No Team" when everyone is on one.
    groups.removeIf([](const ManagerGroup &group) { return group.rows.isEmpty(); });
    return groups;
}
