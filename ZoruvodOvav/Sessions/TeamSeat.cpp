#include "Sessions/TeamSeat.h"

#include <algorithm>

QMap<QString, QString> TeamSeat::spokenFor() const
{
    QMap<QString, QString> leads;
    for (const auto &[team, part] : teams)
        if (!leads.contains(team.handle) &&
            std::ranges::any_of(members, [&](const Participant<Agent> &member) { return member.who.handle == team.lead; }))
            leads.insert(team.handle, team.lead);
    return leads;
}
