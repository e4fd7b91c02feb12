#pragma once

#include "Records/Agent.h"
#include "Records/Person.h"
#include "Records/Project.h"
#include "Records/Team.h"

// One member of a team or a project, with the record that its handle stands for.
struct TeamMember {
    Q_GADGET
public:
    enum class Kind {
        Agent, // `agent`
        OwnAgent, // `agent`, one that belongs to projects; `of` is the project that it is shown with, if there is one
        Person, // `person`
        Team, // `team`
        Gone // nobody has this handle any more
    };
    Q_ENUM(Kind)

    FIELD(QString, handle)
    FIELD(QString, part) // what it does there
    FIELD(bool, isLead)
    FIELD(Kind, kind)
    OPTIONAL_FIELD(::Agent, agent)
    OPTIONAL_FIELD(Project, of)
    OPTIONAL_FIELD(::Person, person)
    OPTIONAL_FIELD(::Team, team)
    OPTIONAL_FIELD(::Agent, speaker) // who answers for it: the agent itself, or a team's lead
    FIELD(bool, isFixed) // it belongs to this project alone, and can't be taken off
    Q_PROPERTY(QString name READ name)
    Q_PROPERTY(QString detail READ detail)
public:
    QString name() const; // "@ada" for one that is gone
    QString detail() const; // of an agent: its role, and the project that it belongs to

    static QString detail(const ::Agent &agent, const std::optional<Project> &project);
    bool operator==(const TeamMember &) const = default;
};
