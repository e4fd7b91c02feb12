#pragma once

#include "Tools/ToolContext.h"

// Agents who answer with what they were asked.
class PlayedConversations : public AgentConversations {
public:
    QStringList chain() const override { return {}; }
    QList<Agent> askable() const override { return agents; }
    QString ask(const QString &name, const QString &question, const QString &, const ToolContext &) override
    {
        return name + ": " + question;
    }
    Thread thread(const Agent &, const QString &, const QString &, const std::optional<QString> &, const ToolContext &) override
    {
        return {};
    }
    QString work(const ProjectTask &, const Agent &, const QString &, const ToolContext &) override { return {}; }

    QList<Agent> agents;
};
