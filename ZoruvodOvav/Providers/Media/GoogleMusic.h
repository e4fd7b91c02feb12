#pragma once

#include "Providers/AddedModels.h"
#include "Providers/Media/SoundRequest.h"

#include <functional>

// Music made by Google's models.
namespace GoogleMusic {

// Thirty seconds, then a whole song.
const QList<SoundModel> &models();

// Dollars for one piece by the model with this ID, if it has a price.
std::optional<double> price(const QString &model);

// The user's default for music, when it is one of these.
std::optional<SoundModel> defaultMusic(const QString &addedModels = AddedModels::file());

// Blocks until the piece is there, as "mp3" or "wav" with the lyrics or what else was written along with it: up to a quarter of an hour of
// silence is usual. Throws `SoundFailure`, whose sentence tells the agent what to do next, or `Cancelled`; stopped in the middle, it may be
// paid for all the same.
SoundResult make(const MusicRequest &request, const QString &apiKey, const std::function<void(const QString &)> &onRetry = {});

}
