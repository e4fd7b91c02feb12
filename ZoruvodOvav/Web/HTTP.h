#pragma once

#include "Platform/JsonName.h"
#include "Web/HTTPSession.h"

// Requests to model vendors and web pages. All of them wait, end with `Cancelled` when the work is stopped, and throw
// `TransportFailure` when no whole reply came. A reply is a result whatever its status.
namespace HTTP {

// For everybody who needs no session of their own.
HTTPSession &session();

// How long to wait before each repeat; their number is the number of repeats.
using Pauses = QList<std::chrono::milliseconds>;
inline Pauses retryPauses = {std::chrono::seconds(2), std::chrono::seconds(4), std::chrono::seconds(8), std::chrono::seconds(16)};

// Hears why and how long a request waits, in plain sentences.
using RetryReport = std::function<void(const QString &)>;

// Sends the request again when the service is busy or can't be reached. What may have been done and charged is given a time
// within which a failure may still be answered with another try.
HTTPReply send(const HTTPRequest &request, HTTPSession &session, const Pauses &pauses,
    std::optional<std::chrono::milliseconds> resendOnlyWithin = {}, const RetryReport &onRetry = {});

// Sends what costs money when it is answered, over a connection of its own: one that was kept may have died unnoticed. It is sent again
// only when the server surely did nothing. When it may have, the failure `wasSent`, or the answer `isUncertain`.
HTTPResponse sendPaid(const HTTPRequest &request, const RetryReport &onRetry = {}, const Pauses &pauses = retryPauses);

// Whether something on the way to the server gave up waiting for it, so that it may have done what it was asked for all the same.
bool isUncertain(const HTTPReply &reply);

// Hears an event of a stream, and says what is known by then of the answer: nothing yet (0), that it is whole (200), that it may be, but
// the service is still at work on it (202), or that the service has failed, with the status that such an answer has outside of a stream.
using OnStreamed = std::function<qint64(const Json &event)>;

// Posts a JSON text and hands over each JSON object of the event stream that answers it, while the stream still comes. A stream
// that breaks off, or ends before the answer is whole, is asked for again, from its first event, after `onRestart`; so is one in which the
// service says that it is busy. Without `onRestart` it is not. Nor is one that has fallen silent: a model may think for ten minutes without
// a word, and each try is paid for; for that reason, what is lost while the model is at work is asked for twice more at most. A failure
// that the stream told of, or its early end, is a reply with status 502.
HTTPReply postJSONEvents(const QUrl &url, const HTTPHeaders &headers, const QByteArray &body, HTTPSession &session, const Pauses &pauses,
    const RetryReport &onRetry, const std::function<void()> &onRestart, const OnStreamed &onEvent);

// A page of the internet, for reading. A redirect that leaves the site, or leads to this machine or the local network, is the
// answer itself.
HTTPResponse get(const QUrl &url, qint64 sizeLimit, std::chrono::milliseconds within);

}
