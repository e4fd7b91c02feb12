#pragma once

#include "Providers/Media/ImageRequest.h"
#include "Providers/Provider.h"

// The models that the maker hosts. They are reached through the account's route and need no key.
class CloudInference : public Provider {
public:
    static const Model &text();
    static const ImageModel &image();

    QString name() const override { return "pellar-cloud"; }
    QString keyName() const override { return {}; }
    QList<Model> models() const override { return {}; } // the route brings them
    // Fails without a route.
    std::unique_ptr<ProviderConversation> conversation(const QString &apiKey, const Model &model, const QList<ToolDefinition> &tools,
        const QString &instructions, const QList<Json> &history = {}) const override;
};
