#pragma once

#include "Records/Person.h"
#include "Shared/Lists/Roster.h"

// The people of one workspace.
class PeopleRoster : public Roster {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    OBSERVED(QList<Person>, people) // the user first

public:
    explicit PeopleRoster(const Workspace &workspace);

    std::optional<Person> person(const QString &handle) const;

    // Each gives the person as they are then. Without a handle they get one made from their name. `whenToAsk` tells agents what to ask
    // them about.
    Q_INVOKABLE void add(
        const QString &name, const QString &handle, const QString &role, const QString &whenToAsk, bool isAskable, Outcome *outcome);
    // Writes only what differs from `person`: the rest may have changed since that was read.
    Q_INVOKABLE void change(
        const Person &person, const QString &name, const QString &role, const QString &whenToAsk, bool isAskable, Outcome *outcome);
    Q_INVOKABLE void remove(const Person &person, Outcome *outcome);
};
