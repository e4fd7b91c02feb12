/*
 * Sends paid requests with the user's key and turns what comes back into JSON, bytes or a
 * sentence. A caller posts first, then hands the reply to the parser along with the same key, so
 * that the key can be cut out of a refusal before its words are shown.
 */
#include "Providers/Media/PaidRequest.h"

#include "Platform/Json.h"
#include "Providers/Vendors.h"

HTTPReply PaidRequest::post(const QString &provider, const QString &path, const QString &apiKey, const QByteArray &body,
    const QString &contentType, std::chrono::milliseconds silence, const HTTP::RetryReport &onRetry)
{
    HTTPRequest request{.url = Vendors::address(provider, path),
        .method = "POST",
        .headers = Vendors::keyHeaders(provider, apiKey),
        .body = body,
        .silence = silence,
        .sizeLimit = largestAnswer};
    request.headers["Content-Type"] = contentType;
    return HTTP::sendPaid(request, onRetry);
}

Json PaidRequest::object(const HTTPReply &reply, const QString &apiKey)
{
    // Only a refusal is searched for the key; a successful body, which may be large, is parsed
    // unchanged.
    const bool mayShowKey = !reply.isSuccess() && !apiKey.isEmpty();
    std::optional<Json> said = JsonText::read(mayShowKey ? QByteArray(reply.body).replace(apiKey.toUtf8(), "…") : reply.body);
    return said && said->is_object() ? std::move(*said) : Json::object();
}

QByteArray PaidRequest::decoded(const Json *text)
{
    if (!text || !text->is_string())
        return {};
    const std::string &characters = text->get_ref<const std::string &>(); // many millions: they are read where they are
    // The raw view copies nothing and is needed only while `text` lives. One bad character gives
    // empty bytes, not a damaged picture or song.
    return *QByteArray::fromBase64Encoding(
        QByteArray::fromRawData(characters.data(), characters.size()), QByteArray::AbortOnBase64DecodingErrors);
}

QString PaidRequest::warned(const QString &sentence, bool mayBeCharged, const QString &warning)
{
    // "Refused" gets ". " before the warning, "Refused." just a space.
    return mayBeCharged ? sentence + (sentence.endsWith('.') ? " " : ". ") + warning : sentence;
}
