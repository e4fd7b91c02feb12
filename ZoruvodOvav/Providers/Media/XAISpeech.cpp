#include "Providers/Media/XAISpeech.h"

#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Providers/Media/PaidRequest.h"
#include "Providers/Vendors.h"
#include "Web/MultipartForm.h"

#include <QFileInfo>

using namespace std::chrono_literals;
using JsonObject::member, JsonObject::object, JsonObject::text;

constexpr qint64 largest = 60'000'000;

static QByteArray recording(const QString &file)
{
    const QFileInfo info(file); // a film may be larger than the memory, so its size is looked at first
    if (info.isFile() && info.size() > largest)
        throw Failure(info.fileName() + " is too large to listen to (" + QString::number(info.size() / 1'000'000) + " MB).");
    try {
        if (const QByteArray data = Files::read(file, largest).value_or(""); !data.isEmpty())
            return data;
    } catch (const Failure &) {
        // the same sentence for each reason
    }
    throw Failure(info.fileName() + " can't be read.");
}

QString XAISpeech::transcribe(const QString &file, const QString &apiKey)
{
    MultipartForm form;
    form.add("model", "grok-voice-transcribe-2.0");
    form.add("file", recording(file), QFileInfo(file).fileName(), "application/octet-stream");
    HTTPRequest request{.url = Vendors::address("xai", "/v1/stt"),
        .method = "POST",
        .headers = Vendors::keyHeaders("xai", apiKey),
        .body = form.data(),
        .silence = 120s,
        .sizeLimit = PaidRequest::largestAnswer};
    request.headers["Content-Type"] = form.contentType();
    HTTPSession session;
    // A service that says nothing isn't waited for again and again: those who ask have the film's pictures already.
    const HTTPReply reply = HTTP::send(request, session, HTTP::retryPauses, *request.silence / 2);
    const Json said = PaidRequest::object(reply, apiKey);
    if (const std::optional<QString> words = text(said, "text"); words && reply.isSuccess())
        return words->trimmed();
    const QString detail =
        text(object(said, "error"), "message").value_or(text(said, "error").value_or("HTTP " + QString::number(reply.status)));
    throw Failure("The clip couldn't be listened to: " + detail);
}
