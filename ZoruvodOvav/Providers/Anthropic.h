/*
 * Presents Anthropic as one Provider: it lists the models and opens a conversation from a key, a
 * model, tools, instructions and an optional history.
 */
#pragma once

#include "Providers/Provider.h"

// Anthropic's models, over its Messages API.
class Anthropic : public Provider {
public:
    QString name() const override { return "anthropic"; }
    QString keyName() const override { return "Anthropic"; }
    QList<Model> models() const override;
    std::unique_ptr<ProviderConversation> conversation(const QString &apiKey, const Model &model, const QList<ToolDefinition> &tools,
        const QString &instructions, const QList<Json> &history = {}) const override;
};
