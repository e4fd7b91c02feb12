#pragma once

#include "Providers/Cloud/CloudRouting.h"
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
    std::unique_ptr<ProviderConversation> conversation(const QString &apiKey, const Model &model, const QList<ToolDefinition> &tools,
        const QString &instructions, const QList<Json> &history = {}) const override;

    // One generation, which is paid for: it waits until it is finished. Fails with a sentence for the user.
    static CloudOutcome::Result generate(
        const CloudInput &input, const std::optional<CloudRouting::Route> &route, const CloudUpdate &update = {});

    // One picture. `ImageRequest` knows more wishes than the hosted model, which chooses by itself.
    static ImageResult make(const ImageRequest &request, const std::optional<CloudRouting::Route> &route);
};
