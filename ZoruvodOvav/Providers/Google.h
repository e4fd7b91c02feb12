#pragma once

#include "Providers/Provider.h"

// Google's models, over the Gemini API.
class Google : public Provider {
public:
    QString name() const override { return "google"; }
    QString keyName() const override { return "Google"; }
    QList<Model> models() const override;
    std::unique_ptr<ProviderConversation> conversation(const QString &apiKey, const Model &model, const QList<ToolDefinition> &tools,
        const QString &instructions, const QList<Json> &history = {}) const override;
};
