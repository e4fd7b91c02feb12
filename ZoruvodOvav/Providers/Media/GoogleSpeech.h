#pragma once

#include "Providers/Media/SoundRequest.h"

#include <functional>

// Text read aloud by Google's models, by one voice or by several speakers.
namespace GoogleSpeech {

// The voices, each with the word that describes it.
const QMap<QString, QString> &voices();

// The voice's name as Google spells it: "Kore" for " kore ". Nothing when there is no such voice.
std::optional<QString> voice(const QString &name);

// Dollars, as expected before it is made.
double estimate(const SpeechRequest &request);

// Blocks until the speech is there, as a WAV file. The voices go out as the request names them: put them through `voice` first. Throws
// `SoundFailure`, whose sentence tells the agent what to do next, or `Cancelled`; stopped in the middle, it may be paid for all the same.
SoundResult speak(const SpeechRequest &request, const QString &apiKey, const std::function<void(const QString &)> &onRetry = {});

}
