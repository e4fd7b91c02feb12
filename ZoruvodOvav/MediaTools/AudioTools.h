#pragma once

#include "MediaTools/Destination.h"
#include "Providers/Media/SoundRequest.h"
#include "Tools/Shared/PaidWork.h"

// What tools share that make sound or listen to it.
namespace AudioTools {

// Where a call's sound is saved, always with that ending.
Destination destination(const QString &named, const QString &ending, const ToolContext &context);

// What a call has made, and what it costs. `name` and `id` are the model's.
struct Job {
    SoundModel model;
    QString kind; // of what is bought, for the user's accounts
    double cost; // dollars, as expected
    Destination file;
    std::function<SoundResult(const QString &apiKey, const std::function<void(const QString &)> &onRetry)> make;
    bool isFixedPrice = false; // it is paid for whatever the model says that it cost
};
ToolOutput made(const Job &job, const QString &status, const ToolContext &context);

// What a sound file holds, for a model that can't hear, and its length. Nothing when it can't be read.
struct Description {
    QString text;
    QString length;
};
std::optional<Description> described(const QString &file, const ToolContext &context);

}
