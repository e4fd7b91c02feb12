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
