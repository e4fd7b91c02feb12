#pragma once

#include "Shared/Lists/RosterList.h"
#include "Staff/Personnel.h"

// The agents of one window's staff under its filter, as a list of them shows them. The Chief of Staff heads those who are active.
class AgentList : public SortedList {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Personnel *personnel READ personnel WRITE setPersonnel REQUIRED)

public:
    explicit AgentList(QObject *parent = nullptr) : SortedList(parent) { }

    Personnel *personnel() const { return personnel_; }
    void setPersonnel(Personnel *personnel);
    Rows<Agent, &Agent::handle> *rows() override { return &rows_; }

private:
    void update() override;

    QPointer<Personnel> personnel_;
    Rows<Agent, &Agent::handle> rows_;
};

class PeopleList : public RosterList<PeopleRoster, Person, &PeopleRoster::people, &PeopleRoster::peopleChanged, &Person::role> {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(PeopleRoster *roster READ roster WRITE setRoster REQUIRED)

public:
    explicit PeopleList(QObject *parent = nullptr) : RosterList(parent) { }
};

class TeamList : public RosterList<TeamRoster, Team, &TeamRoster::teams, &TeamRoster::teamsChanged, &Team::description> {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(TeamRoster *roster READ roster WRITE setRoster REQUIRED)

public:
    explicit TeamList(QObject *parent = nullptr) : RosterList(parent) { }
};
