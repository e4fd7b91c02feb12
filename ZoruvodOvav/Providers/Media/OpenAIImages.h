#pragma once

#include "Providers/Media/ImageRequest.h"

#include <QStringList>
#include <functional>

// Pictures made by OpenAI's models: new ones, and changed ones when pictures come with the request.
namespace OpenAIImages {

inline const QStringList qualities{"low", "medium", "high", "xhigh", "max"};
inline const QStringList complexities{"low", "medium", "high"};

// The sentence that says what is wrong with a size such as "1536x1024"; nothing when it can be made.
std::optional<QString> problem(const QString &size, bool isAnimated);

// Blocks until the picture is there: up to ten minutes of silence are usual. Throws `ImageFailure`, whose sentence tells the agent what to
// do next, or `Cancelled`; stopped in the middle, it may be paid for all the same. `onRetry` hears, in plain sentences, why a request that
// OpenAI surely hasn't taken is sent again.
ImageResult make(const ImageRequest &request, const QString &apiKey, const std::function<void(const QString &)> &onRetry = {});

}
