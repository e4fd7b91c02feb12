#pragma once

#include "Records/Agent.h"
#include "Records/Person.h"
#include "Records/Team.h"
#include "Shared/Summons.h"

// Somebody in the chart of who answers to whom.
struct OrgNode {
    Q_GADGET
public:
    enum class Who {
        You, // `person`, if the workspace has a record of the user
        Agent, // `agent`
        Team, // `team`
        Person, // `person`
        Gone // a member of a team whose handle nobody has any more
    };
    Q_ENUM(Who)

    FIELD(QString, id) // made of handles: one that is listed twice in a team has it twice
    FIELD(Who, who)
    FIELD(QString, title)
    FIELD(QString, detail)
    OPTIONAL_FIELD(::Agent, agent)
    OPTIONAL_FIELD(::Person, person)
    OPTIONAL_FIELD(::Team, team)
    Q_PROPERTY(QString symbol READ symbol)
public:
    QString symbol() const;
    std::optional<Summon> summon() const; // what opens with it in the main window
    bool operator==(const OrgNode &) const = default;
};
