#pragma once

#include "Providers/Media/VideoRequest.h"
#include "Web/HTTP.h"

#include <QStringList>

// Clips made by xAI's models. A clip is ordered, which costs money, and then fetched by its request's ID as often as need be: also after
// Stop, or by the next run of the program.
namespace XAIVideos {

inline const QStringList resolutions{"480p", "720p", "1080p"};
inline const QStringList aspectRatios{"16:9", "9:16", "1:1", "4:3", "3:4", "3:2", "2:3", "21:9", "5:2"};

// Gives the request's ID as soon as xAI has taken it. Throws `VideoFailure`, whose sentence tells the agent what to do next, or
// `Cancelled`; stopped in the middle, it may be taken all the same.
QString order(const VideoRequest &request, const QString &apiKey, const HTTP::RetryReport &onRetry = {});

// The clip isn't there yet, or couldn't be downloaded: fetching it again may bring it. After any other `VideoFailure` it never comes.
class NotFetched : public VideoFailure {
public:
    using VideoFailure::VideoFailure;
};

struct Patience {
    std::chrono::milliseconds betweenLooks = std::chrono::seconds(5);
    std::chrono::milliseconds inAll = std::chrono::minutes(15);
    HTTP::Pauses pauses = HTTP::retryPauses;
};

// Waits until the clip is made and downloads it. `seconds` is the length that was ordered. `onStatus` hears before each look how it goes:
// "Making the clip, 35s". Throws `NotFetched`, another `VideoFailure` or `Cancelled`, which changes nothing at xAI.
VideoResult fetch(const QString &id, int seconds, const QString &apiKey, const std::function<void(const QString &)> &onStatus = {},
    const Patience &patience = {});

}
