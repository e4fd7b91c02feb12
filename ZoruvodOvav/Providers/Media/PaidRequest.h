#pragma once

#include "Web/HTTP.h"

// What the clients share whose requests cost money.
namespace PaidRequest {

// Larger than any picture or song, so that an answer that never ends is noticed in time.
inline constexpr qint64 largestAnswer = 128 * 1024 * 1024;

// Posts to the vendor with the user's key. `silence` is the longest wait: a vendor says nothing until all is made.
HTTPReply post(const QString &provider, const QString &path, const QString &apiKey, const QByteArray &body, const QString &contentType,
    std::chrono::milliseconds silence, const HTTP::RetryReport &onRetry = {});

// What a reply says; an empty object when that is none. Some vendors repeat the key that they refuse: that is left out.
Json object(const HTTPReply &reply, const QString &apiKey);

// The bytes that a text of the answer stands for; none when it is no Base64.
QByteArray decoded(const Json *text);

// The sentence, with the warning behind it when the vendor may have made and charged what it was asked for.
QString warned(const QString &sentence, bool mayBeCharged, const QString &warning);

}
