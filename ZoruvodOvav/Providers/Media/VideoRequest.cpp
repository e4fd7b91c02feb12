/*
 * Estimates what a clip will cost and holds the fixed list of models that a request can name or
 * get by default.
 */
#include "Providers/Media/VideoRequest.h"

double VideoRequest::cost() const
{
    // Ten seconds at a rate of 0.03 with a first frame come to 0.30 + 0.01 = 0.31 dollars. A
    // resolution without a rate counts as 0.
    const qsizetype pictures = firstFrame.has_value() + lastFrame.has_value() + references.size();
    return model.rates.value(resolution) * seconds + 0.01 * pictures;
}

const QList<VideoModel> &VideoModels::all()
{
    static const QList<VideoModel> all{
        {"xai", "grok-imagine-video-1.5-lite", "Grok Imagine Video 1.5 Lite", "the least a second costs: most clips",
            {{"480p", 0.02}, {"720p", 0.03}, {"1080p", 0.14}}, ModelQuality::Economic},
        {"xai", "grok-imagine-video-1.5", "Grok Imagine Video 1.5",
            "clips where people speak: preset voices, and references that keep them the same",
            {{"480p", 0.08}, {"720p", 0.14}, {"1080p", 0.25}}, ModelQuality::Premium},
    };
    return all;
}

const VideoModel &VideoModels::standard(bool speech)
{
    // Chosen by position, so the order of the list matters: the fuller model must stay second.
    return all()[speech ? 1 : 0];
}

std::optional<VideoModel> VideoModels::named(const QString &name)
{
    const QString lower = name.toLower();
    // Only the given name is lowered, so the IDs in the list must be in lower case to be found.
    for (const VideoModel &model : all())
        if (lower == model.reference() || lower == model.id)
            return model;
    return {};
}
