#include "Staff/StaffLists.h"

void AgentList::setPersonnel(Personnel *personnel)
{
    personnel_ = personnel;
    connect(personnel, &Personnel::agentFilterChanged, this, &AgentList::update);
    connect(personnel->agents(), &AgentRoster::agentsChanged, this, &AgentList::update);
    connect(personnel->agents(), &AgentRoster::lastUsedChanged, this, &AgentList::update);
    connect(personnel->teams(), &TeamRoster::teamsChanged, this, &AgentList::update);
    update();
}

void AgentList::update()
{
    if (!personnel_)
        return;
    const Personnel::Filter filter = personnel_->agentFilter();
    QList<Agent> agents;
    for (const Agent &agent : personnel_->agents()->agents())
        if (personnel_->isListed(agent, filter, now()))
            agents.append(agent);
    const auto texts = [](const Agent &agent) { return QStringList{agent.name, agent.handle, agent.role}; };
    agents = ListOrder::listed(agents, order(), wanted(), &Agent::name, texts);
    if (filter == Personnel::Active)
        std::ranges::stable_partition(agents, &Agent::isChiefOfStaff);
    rows_.show(agents);
}

void PeopleList::setRoster(PeopleRoster *roster)
{
    roster_ = roster;
    connect(roster, &PeopleRoster::peopleChanged, this, &PeopleList::update);
    update();
}

void PeopleList::update()
{
    const auto texts = [](const Person &person) { return QStringList{person.name, person.handle, person.role}; };
    if (roster_)
        rows_.show(ListOrder::listed(roster_->people(), order(), wanted(), &Person::name, texts));
}

void TeamList::setRoster(TeamRoster *roster)
{
    roster_ = roster;
    connect(roster, &TeamRoster::teamsChanged, this, &TeamList::update);
    update();
}

void TeamList::update()
{
    const auto texts = [](const Team &team) { return QStringList{team.name, team.handle, team.description}; };
    if (roster_)
        rows_.show(ListOrder::listed(roster_->teams(), order(), wanted(), &Team::name, texts));
}

void TeamMemberList::setPersonnel(Personnel *personnel)
{
    personnel_ = personnel;
    connect(personnel->agents(), &AgentRoster::agentsChanged, this, &TeamMemberList::update);
    connect(personnel->agents(), &AgentRoster::ownedChanged, this, &TeamMemberList::update);
    connect(personnel->people(), &PeopleRoster::peopleChanged, this, &TeamMemberList::update);
    update();
}

void TeamMemberList::setTeam(const Team &team)
{
    team_ = team;
    update();
}

void TeamMemberList::update()
{
    if (personnel_)
        rows_.show(personnel_->members(team_.members, team_.lead));
}
