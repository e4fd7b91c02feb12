#pragma once

#include "Records/Agent.h"
#include "Records/Project.h"
#include "Sessions/Saved/SessionInfo.h"
#include "Shared/Chats/ActiveChats.h"
#include "Shared/Lists/Roster.h"

// The agents of one workspace, also those whose model is gone.
class AgentRoster : public Roster {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    OBSERVED(QList<Agent>, agents) // those that belong to no project, the Chief of Staff first
    OBSERVED(QList<Agent>, owned) // those that belong to projects

public:
    using Uses = QMap<QString, QDateTime>;

private:
    OBSERVED(Uses, lastUsed) // within the last hour, by handle
    Q_PROPERTY(QVariant chief READ chiefOrUndefined NOTIFY agentsChanged)

public:
    explicit AgentRoster(const Workspace &workspace);
    Q_SIGNAL void staffChanged(); // any agent, since the first reading

    // The first of the projects that an agent belongs to.
    std::optional<Project> ownerOf(const Agent &agent) const;

    void refreshUse();
    // An agent was used just now, which its files may not tell yet.
    void noteUse(const QString &handle, const QDateTime &at);

    // The name of the model that an agent thinks with; empty when that is gone.
    Q_INVOKABLE static QString modelName(const Agent &agent);

    std::optional<Agent> chief() const;
    QVariant chiefOrUndefined() const;
    std::optional<Agent> agent(const QString &handle) const; // among `agents`
    std::optional<Agent> anyAgent(const QString &handle) const; // among those of projects, too

    // Finds the Chief of Staff, or makes one that thinks with this model. None when that fails. Agents that have only the placeholder are
    // given a real model too.
    void ensureChief(const Model &brain, const std::function<void(const std::optional<Agent> &)> &done);
    Q_INVOKABLE void ensureChief(); // the model is the one that new work uses

    // Each gives the agent as it is then. Without a handle it gets one made from its name.
    Q_INVOKABLE void add(const QString &name, const QString &handle, const QString &role, const QString &description,
        const QString &instructions, const Model &brain, Outcome *outcome);
    // Writes only what differs from `agent`: the rest may have changed since that was read.
    Q_INVOKABLE void change(const Agent &agent, const QString &name, const QString &role, const QString &description,
        const QString &instructions, const Model &brain, Outcome *outcome);
    Q_INVOKABLE void setBrain(const Agent &agent, const Model &brain, Outcome *outcome);

    // With its chats outside of projects. What fails half-way leaves the agent, but not the chats that are gone by then.
    Q_INVOKABLE void remove(const Agent &agent, Outcome *outcome);

    // An agent's saved chats outside of projects, the latest first. Reads files: never on the main thread.
    static QList<SessionInfo> chats(const Agent &agent);

private:
    struct Found;
    static std::optional<Agent> findOrMakeChief(const Model &brain);
    void show(const Found &found);

    const std::shared_ptr<ActiveChats> active_;
    QList<Project> projects_;
    Uses noted_;
    Errand usage_;
};
