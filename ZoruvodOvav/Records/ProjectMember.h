#pragma once

#include "Platform/Record.h"

#include <QStringList>
#include <algorithm>

struct Frontmatter;

// Who belongs to a project or a team.
struct ProjectMember {
    Q_GADGET
    FIELD(QString, handle) // an agent's, a person's or a team's
    FIELD(QString, part) // what it does in the project
public:
    bool operator==(const ProjectMember &) const = default;
};

// An agent, a person or a team with its part in a project or a team.
template <class Kind>
struct Participant {
    Kind who;
    QString part;
    bool operator==(const Participant &) const = default;
};

// How PROJECT.md and TEAM.md keep their members and who leads them.
namespace ProjectMembers {

// By handle; none when the setting is no map.
QList<ProjectMember> read(const Frontmatter &record, const QString &key);
// One of the members, or empty. An agent that is gone leads nothing, and one that works for others now doesn't lead the `project`.
QString lead(const Frontmatter &record, const QList<ProjectMember> &members, const QString &workspaceFolder, const QString &project = {});

std::optional<ProjectMember> find(const QList<ProjectMember> &members, const QString &handle);
QList<ProjectMember> without(const QList<ProjectMember> &members, const QString &handle);
// In the place of one with the same handle.
QList<ProjectMember> with(const QList<ProjectMember> &members, const ProjectMember &member);

// The members that are among these agents, people or teams.
template <class Kind>
QList<Participant<Kind>> among(const QList<Kind> &records, const QList<ProjectMember> &members)
{
    QList<Participant<Kind>> participants;
    for (const ProjectMember &member : members)
        if (const auto found = std::ranges::find(records, member.handle, &Kind::handle); found != records.end())
            participants.append({*found, member.part});
    return participants;
}

// The lines that write them; none for no members.
QStringList lines(const QList<ProjectMember> &members);

}
