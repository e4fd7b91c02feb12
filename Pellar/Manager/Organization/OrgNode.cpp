/*
 * Tells how a node of the chart looks and what it opens, from the record it carries.
 */
#include "Manager/Organization/OrgNode.h"

// Indexed by `Who`, so the symbols must stay in the enum's order.
QString OrgNode::symbol() const
{
    return QStringList{"person.fill", "person.badge.gearshape.fill", "person.3.fill", "person.fill", "person.slash"}[int(who)];
}

// Those who belong to projects are met there.
std::optional<Summon> OrgNode::summon() const
{
    // `first` needs a project to be there, which `isIndependent` has to rule on beforehand.
    if (agent)
        return agent->isIndependent() ? Summons::agent(agent->handle) : Summons::project(agent->projects.first());
    if (team)
        return team->isIndependent() ? Summons::team(team->handle) : Summons::project(team->projects.first());
    if (person)
        return Summons::person(person->handle);
    return {};
}
