#pragma once

#include "Providers/Provider.h"

// OpenAI's models, over its Responses API.
class OpenAI : public Provider {
public:
    QString name() const override { return "openai"; }
    QString keyName() const override { return "OpenAI"; }
    QList<Model> models() const override;
    std::unique_ptr<ProviderConversation> conversation(const QString &apiKey, const Model &model, const QList<ToolDefinition> &tools,
        const QString &instructions, const QList<Json> &history = {}) const override;
};
