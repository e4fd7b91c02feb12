#pragma once

#include "Records/Agent.h"

struct ToolContext;
struct ProjectTask;

// What a session's tools need to turn to other agents. The session fills it in.
class AgentConversations {
public:
    struct Thread {
        QString id;
        QString reply;
    };

    virtual ~AgentConversations() = default;

    // The agents that turned to each other for this session, its own last; an empty handle is the user's own session.
    virtual QStringList chain() const = 0;
    virtual QList<Agent> askable() const = 0;
    // The reply's text. These three block until the other agent has answered; they throw a `Failure`.
    virtual QString ask(const QString &name, const QString &question, const QString &reason, const ToolContext &context) = 0;
    virtual Thread thread(const Agent &agent, const QString &title, const QString &brief, const std::optional<QString> &carryingOn,
        const ToolContext &context) = 0;
    virtual QString work(const ProjectTask &task, const Agent &agent, const QString &prompt, const ToolContext &context) = 0;
};
