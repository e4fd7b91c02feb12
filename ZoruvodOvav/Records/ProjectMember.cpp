/*
 * Reads, changes and writes the list of members that project and team records hold, and finds out
 * who leads them. The lists are values: with and without return a new one, and nothing reaches the
 * disk until a caller writes what lines returns. Handles are compared exactly, so they must be in
 * lower case without "@", as read leaves them.
 */
#include "Records/ProjectMember.h"

#include "Formats/Frontmatter.h"
#include "Records/Agent.h"

#include <QFileInfo>
#include <QRegularExpression>

QList<ProjectMember> ProjectMembers::read(const Frontmatter &record, const QString &key)
{
    // Takes quotes and "@" off both ends, so a key "@Rex" gives the handle "rex".
    static const QRegularExpression marks("^[\"'@]+|[\"'@]+$");
    const Frontmatter::Value value = record.fields.value(key);
    QList<ProjectMember> members;
    if (const Frontmatter::Map *written = std::get_if<Frontmatter::Map>(&value))
        for (const auto &[handle, part] : written->asKeyValueRange())
            members.append({.handle = QString(handle).remove(marks).toLower(), .part = part});
    std::ranges::stable_sort(members, {}, &ProjectMember::handle);
    return members;
}

// A lead that doesn't pass the checks gives an empty text, not a failure, so the record stays
// readable.
QString ProjectMembers::lead(
    const Frontmatter &record, const QList<ProjectMember> &members, const QString &workspaceFolder, const QString &project)
{
    static const QRegularExpression marks("^[\"'@ ]+|[\"'@ ]+$");
    const QString lead = record.text("lead").remove(marks).toLower();
    if (!find(members, lead))
        return {};
    const std::optional<Agent> agent = Agents::named(lead, workspaceFolder + "/agents");
    // When an agent has the handle, it alone decides, and an empty project skips the question of
    // whether it is available. The folders of people and teams are looked at only when there is no
    // such agent.
    const bool canLead = agent ? project.isEmpty() || agent->isAvailable(project)
                               : QFileInfo::exists(workspaceFolder + "/people/" + lead + "/PERSON.md") ||
            QFileInfo::exists(workspaceFolder + "/teams/" + lead + "/TEAM.md");
    return canLead ? lead : QString();
}

std::optional<ProjectMember> ProjectMembers::find(const QList<ProjectMember> &members, const QString &handle)
{
    const auto found = std::ranges::find(members, handle, &ProjectMember::handle);
    return found == members.end() ? std::nullopt : std::optional(*found);
}

QList<ProjectMember> ProjectMembers::without(const QList<ProjectMember> &members, const QString &handle)
{
    QList<ProjectMember> others = members;
    others.removeIf([&](const ProjectMember &member) { return member.handle == handle; });
    return others;
}

// The old entry goes first, so a member never stands twice and the new part replaces the old.
// Sorting again restores the order by handle.
QList<ProjectMember> ProjectMembers::with(const QList<ProjectMember> &members, const ProjectMember &member)
{
    QList<ProjectMember> all = without(members, member.handle) + QList{member};
    std::ranges::stable_sort(all, {}, &ProjectMember::handle);
    return all;
}

QStringList ProjectMembers::lines(const QList<ProjectMember> &members)
{
    QStringList lines{"members:"};
    for (const ProjectMember &member : members)
        lines += Frontmatter::line("  " + Frontmatter::written(member.handle), member.part);
    // No members means no lines at all, not a bare "members:".
    return members.isEmpty() ? QStringList() : lines;
}
