/*
 * Orders a clip with one paid POST that yields an ID, then asks after that ID until the clip is
 * done and downloads it. Fetching builds one `Clip`, whose session and pauses serve both the looks
 * and the download. Passing trouble gives no state and the loop goes on; a finished state is
 * checked before its address is used. The type of the exception carries the outcome: `NotFetched`
 * leaves the ID worth asking for again, a plain `VideoFailure` gives it up.
 */
#include "Providers/Media/XAIVideos.h"

#include "Platform/Json.h"
#include "Providers/Media/PaidRequest.h"
#include "Providers/Vendors.h"

using namespace std::chrono_literals;
using JsonObject::boolean, JsonObject::member, JsonObject::number, JsonObject::object, JsonObject::text;

// 1 GiB, eight times what other answers may have, since the clip itself comes through here.
constexpr qint64 largestClip = 1 << 30;

static const QString changeIt = " Change what's asked for; sending it again as it is won't help.";

static Json pictureOf(const ImageInput &picture)
{
    return {{"url", "data:" + picture.mediaType.toStdString() + ";base64," + picture.data.toBase64().toStdString()}};
}

static Json body(const VideoRequest &request)
{
    Json body{{"model", request.model.id}, {"duration", request.seconds}, {"resolution", request.resolution}};
    if (!request.prompt.isEmpty())
        body["prompt"] = request.prompt;
    // A first frame wins over the aspect ratio: with both set, "16:9" isn't sent at all.
    if (request.firstFrame)
        body["image"] = pictureOf(*request.firstFrame);
    else if (request.aspectRatio)
        body["aspect_ratio"] = *request.aspectRatio;
    if (request.lastFrame)
        body["last_frame"] = pictureOf(*request.lastFrame);
    // The first `push_back` turns the missing entry into an array, so without references the key
    // doesn't appear in the body. The voices below work the same way.
    for (const ImageInput &reference : request.references)
        body["reference_images"].push_back(pictureOf(reference));
    for (const QString &voice : request.voices)
        body["reference_audios"].push_back(Json{{"voice_id", voice}});
    return body;
}

static VideoFailure failure(const Json &said, qint64 status, const QString &doing = "make")
{
    const Json &error = object(said, "error");
    // The reason is looked for in `error.message`, then in `error` as a plain text, then in
    // `message`; without any of them the HTTP status stands in for it.
    const QString label = "HTTP " + QString::number(status),
                  message = text(error, "message").value_or(text(said, "error").value_or(text(said, "message").value_or(label + '.'))),
                  code = text(error, "code").value_or(text(said, "code").value_or(""));
    // A refusal for content is known only by these words in the message, in any letter case. It is
    // marked as blocked by the second argument and gets the advice to change the request.
    for (const char *word : {"moderation", "content policy", "safety"})
        if (message.contains(word, Qt::CaseInsensitive))
            return VideoFailure("xAI wouldn't make this clip: " + message + changeIt, true);
    return VideoFailure("xAI couldn't " + doing + " the clip (" + (code.isEmpty() ? label : code) + "): " + message);
}

QString XAIVideos::order(const VideoRequest &request, const QString &apiKey, const HTTP::RetryReport &onRetry)
{
    const QString warning = "It may have been taken all the same: try once more, and tell the user if it fails again.";
    HTTPReply reply;
    try {
        reply =
            PaidRequest::post("xai", "/v1/videos/generations", apiKey, JsonText::ordered(body(request)), "application/json", 120s, onRetry);
    } catch (const TransportFailure &failure) {
        // The warning is added only when the request had left the computer; otherwise nothing can
        // have been ordered.
        throw VideoFailure(
            PaidRequest::warned("The request for the clip didn't get through to xAI: " + failure.message(), failure.wasSent(), warning));
    }
    const Json said = PaidRequest::object(reply, apiKey);
    // An ID counts only together with a successful status; a success without an ID ends as a
    // failure below.
    if (const std::optional<QString> id = text(said, "request_id"); id && reply.isSuccess())
        return *id;
    const VideoFailure refusal = failure(said, reply.status);
    // The failure is built anew because its sentence may grow, so the blocked mark has to be
    // carried over by hand.
    throw VideoFailure(PaidRequest::warned(refusal.message(), HTTP::isUncertain(reply), warning), refusal.blocked());
}

namespace {

// The way to one clip that was ordered.
class Clip {
public:
    // The ID is percent-encoded, so that a "/" or "?" in it can't change the path that is asked
    // for.
    Clip(const QString &id, const QString &apiKey, const XAIVideos::Patience &patience) :
        look_{.url = Vendors::address("xai", "/v1/videos/" + QUrl::toPercentEncoding(id)),
            .headers = Vendors::keyHeaders("xai", apiKey),
            .silence = 60s,
            .sizeLimit = PaidRequest::largestAnswer},
        apiKey_(apiKey), pauses_(patience.pauses)
    {
    }

    // What xAI says of it; nothing when it can't say now.
    std::optional<Json> state()
    {
        HTTPReply reply;
        try {
            reply = HTTP::send(look_, session_, pauses_);
        } catch (const TransportFailure &) {
            return {};
        }
        // These statuses say nothing about the clip itself. Throwing here would give up a clip
        // that is paid for, so the caller just looks again later.
        if (reply.status == 408 || reply.status == 429 || reply.status >= 500)
            return {};
        const Json said = PaidRequest::object(reply, apiKey_);
        // Must come before the general check below, which would turn a refused key into a final
        // failure.
        if (reply.status == 401 || reply.status == 403) // the key may come back, and the clip is still there
            throw XAIVideos::NotFetched(failure(said, reply.status, "deliver").message());
        const std::optional<QString> status = text(said, "status");
        // What is left of the unsuccessful statuses is final, as are these two states. Any other
        // state, or none, is handed back and counts as unfinished unless it is "done".
        if (!reply.isSuccess() || status == "failed" || status == "expired")
            throw failure(said, reply.status);
        return said;
    }

    // The address lies on another server, which is shown no key. To try again costs nothing.
    QByteArray download(const QString &address)
    {
        // One try more than there are pauses: two pauses give three tries. The check against the
        // size comes before the pause is taken from the list, so the index stays in range, and an
        // empty list means a single try.
        for (qsizetype tries = 0;; ++tries) {
            try {
                const HTTPResponse response = session_.send({.url = QUrl(address), .sizeLimit = largestClip});
                if (response.status == 200 && !response.body.isEmpty())
                    return response.body;
            } catch (const TransportFailure &) {
                // as for any other answer
            }
            if (tries == pauses_.size())
                throw XAIVideos::NotFetched("The clip was made, but couldn't be downloaded from " + address + '.');
            sleepFor(pauses_[tries]);
        }
    }

private:
    HTTPSession session_;
    const HTTPRequest look_;
    const QString apiKey_;
    const HTTP::Pauses pauses_;
};

}

static VideoResult finished(const Json &said, int seconds, Clip &clip)
{
    const Json &video = object(said, "video");
    // Only an explicit false counts as withheld; when the entry is missing, the clip is taken as
    // delivered.
    if (boolean(video, "respect_moderation") == false)
        throw VideoFailure("xAI made the clip but withheld it for what it shows or says." + changeIt, true);
    const std::optional<QString> address = text(video, "url");
    if (!address || address->isEmpty() || !QUrl(*address).isValid())
        throw VideoFailure("xAI's answer had no clip in it.");
    // Ten billion ticks are one dollar: 5,000,000,000 ticks give 0.5. Without the entry the cost
    // stays unknown rather than 0.
    const std::optional<double> ticks = number(object(said, "usage"), "cost_in_usd_ticks");
    return {.data = clip.download(*address),
        .seconds = number(video, "duration").value_or(seconds),
        .cost = ticks ? std::optional(*ticks / 10'000'000'000) : std::nullopt};
}

VideoResult XAIVideos::fetch(
    const QString &id, int seconds, const QString &apiKey, const std::function<void(const QString &)> &onStatus, const Patience &patience)
{
    Clip clip(id, apiKey, patience);
    const auto start = BootClock::now();
    std::optional<BootClock::time_point> over; // when the first look after the limit began
    while (true) {
        // The wait comes before the first look too, so even a clip that is long done takes one
        // pause.
        sleepFor(patience.betweenLooks);
        const auto now = BootClock::now();
        if (onStatus)
            onStatus("Making the clip, " + QString::number(std::chrono::floor<std::chrono::seconds>(now - start).count()) + 's');
        const std::optional<Json> said = clip.state();
        if (said && text(*said, "status") == "done")
            return finished(*said, seconds, clip);
        // The computer may have slept meanwhile. So the time is over only when xAI was asked after it, and has answered or stayed in
        // trouble.
        if (now - start >= patience.inAll && !over)
            over = now;
        // With the default of 15 minutes, the first look that begins after them decides: any
        // answer but "done" ends the wait. If that look got no state, looking goes on until an
        // answer comes or another 5 minutes, a third of the limit, have passed.
        if (over && (said || now - *over >= patience.inAll / 3))
            throw NotFetched("xAI hadn't finished the clip after " +
                QString::number(std::chrono::floor<std::chrono::minutes>(patience.inAll).count()) + " minutes (request " + id +
                "). It may still be charged.");
    }
}
