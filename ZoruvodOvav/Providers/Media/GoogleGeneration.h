#pragma once

#include "Platform/Json.h"
#include "Providers/Media/MediaFailure.h"

#include <chrono>
#include <functional>

// Google's pictures, speech and music come whole, in one answer to one request.
namespace GoogleGeneration {

struct Answer {
    Json parts; // of the first candidate
    QString finish; // why it ended
    Json usage;
};

// `silence` is the longest that Google may take. `onRetry` hears, in plain sentences, why a request that Google surely hasn't taken is sent
// again. Throws `MediaFailure`.
Answer answer(const Json &body, const QString &model, const QString &apiKey, std::chrono::milliseconds silence,
    const std::function<void(const QString &)> &onRetry);

// The bytes that come with a part of an answer.
struct Datum {
    QByteArray data;
    QString type; // may be empty
};
std::optional<Datum> datum(const Json &part);

struct Sound {
    Datum sound;
    QString text; // what was written along with it
    Json usage;
};

// The same for an answer that has to hold sound.
Sound sound(const Json &body, const QString &model, const QString &apiKey, std::chrono::milliseconds silence,
    const std::function<void(const QString &)> &onRetry);

// Why an answer held no picture or sound.
MediaFailure nothing(const QString &wanted, const QString &finish);

}
