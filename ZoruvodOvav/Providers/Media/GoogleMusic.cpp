/*
 * Makes music with Google's Lyria models: the prompt goes out as a single text part through
 * `GoogleGeneration::sound`, and the sound comes back with the model's fixed price and whatever
 * text was written along with it.
 */
#include "Providers/Media/GoogleMusic.h"

#include "Platform/Json.h"
#include "Providers/Media/GoogleGeneration.h"

using namespace std::chrono_literals;

const QList<SoundModel> &GoogleMusic::models()
{
    static const QList<SoundModel> models{
        {"google", "lyria-3-clip-preview", "Lyria 3 Clip", "Thirty seconds of music: a theme, a bed under speech, a loop"},
        {"google", "lyria-3.5", "Lyria 3.5", "A whole song of a couple of minutes, with or without singing"},
    };
    return models;
}

std::optional<double> GoogleMusic::price(const QString &model)
{
    if (model == "lyria-3-clip-preview")
        return 0.04;
    // An unknown model has no price rather than a price of 0, so that it can't be taken for free.
    // A model added to the list above needs its price here too.
    return model == "lyria-3.5" ? std::optional(0.08) : std::nullopt;
}

std::optional<SoundModel> GoogleMusic::defaultMusic(const QString &addedModels)
{
    // The default may be a model of another vendor. Then no reference matches and the result is
    // empty.
    const std::optional<AddedModel> chosen = AddedModels::defaultModel(ModelCategory::Music, addedModels);
    for (const SoundModel &model : models())
        if (chosen && chosen->reference() == model.provider + '/' + model.id)
            return model;
    return {};
}

SoundResult GoogleMusic::make(const MusicRequest &request, const QString &apiKey, const std::function<void(const QString &)> &onRetry)
{
    const Json prompt{{"parts", Json::array({Json{{"text", request.prompt}}})}};
    const GoogleGeneration::Sound made =
        GoogleGeneration::sound(Json{{"contents", Json::array({prompt})}}, request.model.id, apiKey, 900s, onRetry);
    // A type that doesn't name wav is called "mp3", even an empty one. The bytes themselves aren't
    // looked at.
    return {.data = made.sound.data,
        .type = made.sound.type.contains("wav") ? "wav" : "mp3",
        .cost = price(request.model.id),
        .text = made.text};
}
