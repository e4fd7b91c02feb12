#pragma once

#include "Records/Project.h"
#include "Shared/Lists/Roster.h"

class AgentRoster;
class TeamRoster;

// The projects of one workspace. Projects and members are named by their handles.
class ProjectRoster : public Roster {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    OBSERVED(QList<Project>, projects)

public:
    explicit ProjectRoster(const Workspace &workspace);

    std::optional<Project> project(const QString &handle) const;

    // A handle for a new project that none has yet; `otherwise` is for a name without letters.
    Q_INVOKABLE QString freeHandle(const QString &name, const QString &otherwise) const;
    // Each gives the project as it is then. Without a handle it gets one made from its name.
    Q_INVOKABLE void add(const QString &name, const QString &handle, const QString &description, Outcome *outcome);
    // Writes only what differs from `project`: the rest may have changed since that was read.
    Q_INVOKABLE void change(const Project &project, const QString &name, const QString &description, Outcome *outcome);

    void setStatus(Project::Status status, const QString &project, Outcome *outcome);

    // What goes along with a project, in the words of the question before it does.
    Q_INVOKABLE void findRemovalWarning(const Project &project, Outcome *outcome);
    Q_INVOKABLE void remove(const Project &project, Outcome *outcome); // with its chats, and the agents and teams that are its alone

    // Agents, people and teams, each with its part (a text by its handle). The first agent on a project without a lead becomes its lead.
    // The first refusal ends it; those before it are on the project.
    Q_INVOKABLE void addMembers(const QStringList &members, const QVariantMap &parts, const QString &project, Outcome *outcome);
    Q_INVOKABLE void setPart(const QString &part, const QString &member, const QString &project, Outcome *outcome);
    Q_INVOKABLE void removeMember(const QString &member, const QString &project, Outcome *outcome);
    Q_INVOKABLE void setLead(const QString &member, const QString &project, Outcome *outcome); // an empty one: nobody leads it

private:
    const std::shared_ptr<AgentRoster> agents_;
    const std::shared_ptr<TeamRoster> teams_;
};
