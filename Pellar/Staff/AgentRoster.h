#pragma once

#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Records/Agent.h"
#include "Records/Workspace.h"
#include "Sessions/SavedSession.h"

#include <QtQml/qqmlregistration.h>

// The agents of one workspace, also those whose model is gone. All work on files is done away from the main thread; `done` is called
// on it, after the lists were read anew.
class AgentRoster : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    OBSERVED(QList<Agent>, agents) // those that belong to no project, the Chief of Staff first
    OBSERVED(QList<Agent>, owned) // those that belong to projects
    using Uses = QMap<QString, QDateTime>;
    OBSERVED(Uses, lastUsed) // by handle

public:
    using Done = std::function<void(std::future<Agent>)>;

    explicit AgentRoster(const Workspace &workspace) : workspace_(workspace) { }

    void refresh(const std::function<void()> &done = [] {});
    void refreshUse();
    // An agent was used just now, which its files may not tell yet.
    void noteUse(const QString &handle, const QDateTime &at);
    void forgetNotedUses() { noted_.clear(); }

    std::optional<Agent> chief() const;
    std::optional<Agent> agent(const QString &handle) const; // among `agents`

    // Finds the Chief of Staff, or makes one that thinks with this model. None when that fails.
    void ensureChief(const Model &brain, const std::function<void(const std::optional<Agent> &)> &done);
    // Without a handle it gets one made from its name.
    void add(const Agents::New &wanted, const Done &done);
    void change(const Agent &agent, const Agents::Change &change, const Done &done);
    // With its chats outside of projects. What fails half-way leaves the agent, but not the chats that are gone by then.
    void remove(const Agent &agent, const std::function<void(std::future<void>)> &done);

    // An agent's saved chats outside of projects, the latest first.
    void findChats(const Agent &agent, const std::function<void(const QList<SessionInfo> &)> &done);

private:
    struct Found {
        QList<Agent> agents, owned;
        std::optional<Agent> chief() const;
    };
    static Found read();
    static std::optional<Agent> findOrMakeChief(const Model &brain);
    static Agent create(const Agents::New &wanted);
    template <class Work, class Then>
    void run(Work work, Then then);

    const Workspace workspace_;
    Uses noted_;
    int newest_ = 0; // of the readings, whose results may come in another order
    int shown_ = 0;
    Errands errands_;
};
