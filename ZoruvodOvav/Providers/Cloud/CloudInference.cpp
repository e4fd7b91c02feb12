#include "Providers/Cloud/CloudInference.h"

#include "Platform/Failure.h"

const Model &CloudInference::text()
{
    static const Model model{.provider = "pellar-cloud", .id = "pellar-text", .name = "Pellar Cloud Text", .contextWindow = 4096};
    return model;
}

const ImageModel &CloudInference::image()
{
    static const ImageModel model{"pellar-cloud", "pellar-image", "Pellar Cloud Image", "Text to PNG", ModelQuality::Standard};
    return model;
}

std::unique_ptr<ProviderConversation> CloudInference::conversation(
    const QString &, const Model &, const QList<ToolDefinition> &, const QString &, const QList<Json> &) const
{
    throw Failure("Enable Pellar Cloud in AIs to continue.");
}
