#pragma once

#include "Records/Project.h"
#include "Sessions/Saved/SessionStore.h"
#include "Tools/AgentConversations.h"

class Session;

// The other agents that a session turns to, and the sessions that it keeps with them: a later question to the same agent, or about the
// same thread or task, goes on with the same conversation. May be used from any thread.
class SessionConversations : public AgentConversations {
public:
    struct New {
        QStringList chain{};
        QString folder{}; // where the session works
        std::optional<Project> project{};
        std::optional<SessionStore> store{};
        QString agentsFolder{};
        QMap<QString, QString> saved{}; // by the handles of the agents that were asked earlier, their sessions
    };
    explicit SessionConversations(const New &wanted);

    QStringList chain() const override { return chain_; }
    QList<Agent> askable() const override;
    QString ask(const QString &name, const QString &question, const QString &reason, const ToolContext &context) override;
    Thread thread(const Agent &agent, const QString &title, const QString &brief, const std::optional<QString> &carryingOn,
        const ToolContext &context) override;
    QString work(const ProjectTask &task, const Agent &agent, const QString &prompt, const ToolContext &context) override;

    // What is saved with the session, and taken up again.
    QMap<QString, QString> sessionIDs() const;
    void takeUp(const QMap<QString, QString> &saved);

private:
    using SessionPointer = std::shared_ptr<Session>;
    struct Beginning {
        QStringList chain;
        QString title;
        std::optional<QString> brief;
    };

    QList<Agent> availableAgents() const;
    SessionPointer begin(const Agent &agent, const Model &model, const Beginning &how, const ToolContext &context) const;
    SessionPointer reopen(const QString &id, const Agent &agent, const QStringList &chain, const ToolContext &context) const;
    SessionPointer sessionOfAsks(const Agent &agent, const Model &model, const ToolContext &context);

    const QStringList chain_;
    const QString folder_;
    const std::optional<Project> project_;
    const std::optional<SessionStore> store_;
    const QString agentsFolder_;

    mutable std::mutex mutex_; // guards what follows
    QMap<QString, SessionPointer> open_; // by agent
    QMap<QString, QString> saved_; // those that aren't open yet
    QHash<qint64, SessionPointer> tasks_; // by number
    QHash<QString, SessionPointer> threads_; // by ID
};
