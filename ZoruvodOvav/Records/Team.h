#pragma once

#include "Records/Agent.h"
#include "Records/ProjectMember.h"

// Agents and people who work together, with one agent who answers for it: one folder with its TEAM.md, which holds its chats too.
struct Team {
    Q_GADGET
    FIELD(QString, handle)
    FIELD(QString, name)
    FIELD(QString, description)
    FIELD(QString, lead) // one of the members, or empty
    FIELD(QList<ProjectMember>, members) // by handle
    FIELD(QString, brief) // how it works
    FIELD(QStringList, projects) // the handles of those it serves
    FIELD(QString, file) // its TEAM.md
    Q_PROPERTY(QString label READ label)
public:
    QString label() const { return name + " (@" + handle + ")"; }
    bool isIndependent() const { return projects.isEmpty(); }
    bool isAvailable(const QString &project) const { return projects.isEmpty() || projects.contains(project); }
    std::optional<ProjectMember> member(const QString &handle) const { return ProjectMembers::find(members, handle); }
    bool operator==(const Team &) const = default;
};

struct TeamCatalog {
    QList<Team> teams;
    QStringList problems; // one sentence for each record that can't be read
};

// Handles are taken with or without "@", in any letter case. A change begins from what the file holds now.
namespace Teams {

// Where the current workspace keeps them.
QString folder();

TeamCatalog discover(const QString &folder = Teams::folder());
// One team's folder. Fails with the sentence that `problems` would have.
Team read(const QString &folder);
std::optional<Team> named(const QString &handle, const QString &folder);
// Those that serve a project, by its handle; without one, those that belong to none.
QList<Team> available(const QString &project, const QString &folder);
QList<Team> having(const QString &member, const QString &folder);
// The team's agents; with a project, those that the project may use.
QList<Participant<Agent>> agents(const Team &team, const QString &project, const QString &agentsFolder);

struct New {
    QString name{};
    QString handle{};
    QString description{};
    QStringList projects{};
};
Team create(const New &wanted, const QString &folder);

struct Change { // what is absent stays as it is
    std::optional<QString> name{};
    std::optional<QString> description{};
    std::optional<QString> brief{};
};
Team change(const Team &team, const Change &change);
void remove(const Team &team, bool trashes); // with its chats

void addMember(const QString &handle, const QString &part, const Team &team); // or gives a member another part
void removeMember(const QString &handle, const Team &team);
void setLead(const std::optional<QString> &handle, const Team &team);
void setChiefAsLead(const Team &team);
void setProjects(const QStringList &projects, const Team &team);

}
