#pragma once

#include "Shared/SortedList.h"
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

class PeopleList : public SortedList {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(PeopleRoster *roster READ roster WRITE setRoster REQUIRED)

public:
    explicit PeopleList(QObject *parent = nullptr) : SortedList(parent) { }

    PeopleRoster *roster() const { return roster_; }
    void setRoster(PeopleRoster *roster);
    Rows<Person, &Person::handle> *rows() override { return &rows_; }

private:
    void update() override;

    QPointer<PeopleRoster> roster_;
    Rows<Person, &Person::handle> rows_;
};

class TeamList : public SortedList {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(TeamRoster *roster READ roster WRITE setRoster REQUIRED)

public:
    explicit TeamList(QObject *parent = nullptr) : SortedList(parent) { }

    TeamRoster *roster() const { return roster_; }
    void setRoster(TeamRoster *roster);
    Rows<Team, &Team::handle> *rows() override { return &rows_; }

private:
    void update() override;

    QPointer<TeamRoster> roster_;
    Rows<Team, &Team::handle> rows_;
};

// The members of a team, its lead first.
class TeamMemberList : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Personnel *personnel MEMBER personnel_ WRITE setPersonnel REQUIRED)
    Q_PROPERTY(Team team MEMBER team_ WRITE setTeam REQUIRED)
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT) // of TeamMember

public:
    using QObject::QObject;

    void setPersonnel(Personnel *personnel);
    void setTeam(const Team &team);
    Rows<TeamMember, &TeamMember::handle> *rows() { return &rows_; }

private:
    void update();

    QPointer<Personnel> personnel_;
    Team team_;
    Rows<TeamMember, &TeamMember::handle> rows_;
};
