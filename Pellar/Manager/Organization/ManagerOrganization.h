#pragma once

#include "Manager/ManagerChoice.h"
#include "Manager/Organization/OrgNode.h"
#include "Records/Project.h"

// A node where it stands in the tree.
struct OrgPlace {
    Q_GADGET
    FIELD(QString, id) // the node's
    FIELD(OrgNode, node)
    FIELD(int, depth) // 0 for the user
    FIELD(bool, isLast) // of those below the same one
    FIELD(QList<bool>, carriesOn) // for each one above it, from depth 1 on: whether others follow that one
public:
    bool operator==(const OrgPlace &) const = default;
};

// Who answers to whom in a workspace: the Chief of Staff to the user, teams and agents on no team to the Chief of Staff.
struct ManagerOrganization {
    struct Group {
        OrgNode head{}; // of a role only the title, and an ID for the sidebar
        QList<OrgNode> members{};
        bool operator==(const Group &) const = default;
    };

    OrgNode you{};
    std::optional<OrgNode> chief{};
    QList<Group> teams{}; // by name; the lead comes first in each
    QList<OrgNode> loose{}; // agents on no team
    QList<OrgNode> humans{}; // but for the user
    QList<Group> roles{}; // everybody by what they do, all humans last

    static ManagerOrganization of(
        const QList<Agent> &agents, const QList<Team> &teams, const QList<Person> &people, const QList<Project> &projects);

    QList<OrgPlace> tree() const; // from the user down
    std::optional<OrgNode> node(const QString &id) const;
    QList<ManagerGroup> groups(const QString &tab) const; // what the sidebar lists beside a tab, by its name

    struct Counts {
        qsizetype agents, teams, humans;
    };
    Counts counts() const;
    bool operator==(const ManagerOrganization &) const = default;
};
