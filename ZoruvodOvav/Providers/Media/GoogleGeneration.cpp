/*
 * Sends one generateContent request to Google and turns the reply into parts, a finish reason and
 * usage, or into a `MediaFailure` whose sentence can be shown as it is. `answer` does the
 * exchange: it posts, reads the reply, then looks for an error status, a blocked prompt and the
 * first candidate, in that order. `sound` builds on it and searches the parts with `datum`. An
 * answer without candidates isn't an error here, so whoever needs a picture or a sound has to
 * notice that it's missing and throw what `nothing` returns.
 */
#include "Providers/Media/GoogleGeneration.h"

#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Providers/Media/PaidRequest.h"

using JsonObject::list, JsonObject::member, JsonObject::object, JsonObject::text;

static const QString warning = "It may have been made and charged all the same: check before asking again.";

static MediaFailure filtered(const QString &reason)
{
    return MediaFailure(
        "Google's filters turned the request down (" + reason + "). Asking again as it is won't help: change what it says or asks for.",
        true);
}

static HTTPReply post(
    const Json &body, const QString &model, const QString &apiKey, std::chrono::milliseconds silence, const HTTP::RetryReport &onRetry)
{
    try {
        return PaidRequest::post("google", "/v1beta/models/" + model + ":generateContent", apiKey, JsonText::ordered(body),
            "application/json", silence, onRetry);
    } catch (const TransportFailure &failure) {
        // The reason is put in brackets with a full stop after them, so its own is cut off: "Timed
        // out." becomes "(Timed out).".
        const QString reason = failure.message().endsWith('.') ? failure.message().chopped(1) : failure.message();
        throw MediaFailure(PaidRequest::warned("Google couldn't be reached (" + reason + ").", failure.wasSent(), warning));
    }
}

GoogleGeneration::Answer GoogleGeneration::answer(const Json &body, const QString &model, const QString &apiKey,
    std::chrono::milliseconds silence, const std::function<void(const QString &)> &onRetry)
{
    const HTTPReply reply = post(body, model, apiKey, silence, onRetry);
    // Read before the status is looked at, because a refusal carries its status and message in the
    // same kind of object.
    Json said = PaidRequest::object(reply, apiKey);
    if (!reply.isSuccess()) {
        const QString status = "HTTP " + QString::number(reply.status), label = text(object(said, "error"), "status").value_or("");
        const QString detail = text(object(said, "error"), "message").value_or(status);
        // A refusal for content is recognised by its wording alone. The flag tells the caller that
        // sending the same request again is pointless.
        const bool isBlocked = detail.contains("safety", Qt::CaseInsensitive) || detail.contains("blocked", Qt::CaseInsensitive);
        const QString sentence = "Google refused the request (" + (label.isEmpty() ? status : label) + "): " + Text::first(detail, 400);
        throw MediaFailure(PaidRequest::warned(sentence, HTTP::isUncertain(reply), warning), isBlocked);
    }
    // A blocked prompt can come with a successful status, so this has to be asked even after the
    // check above.
    if (const std::optional<QString> reason = text(object(said, "promptFeedback"), "blockReason"))
        throw filtered(*reason);
    Answer answer{.parts = Json::array(), .finish = {}, .usage = object(said, "usageMetadata")};
    if (list(said, "candidates").empty())
        return answer;
    Json &candidate = said["candidates"].front();
    answer.finish = text(candidate, "finishReason").value_or("");
    // Looked up before it is indexed: `[]` on a Json that can be changed would add missing keys,
    // or throw where the value is no object. The parts are moved because they may hold a whole
    // picture or song in base64.
    if (member(object(candidate, "content"), "parts"))
        answer.parts = std::move(candidate["content"]["parts"]);
    return answer;
}

std::optional<GoogleGeneration::Datum> GoogleGeneration::datum(const Json &part)
{
    const auto either = [](const Json &object, const char *name, const char *older) {
        const Json *value = member(object, name);
        return value ? value : member(object, older);
    };
    const Json *inner = either(part, "inlineData", "inline_data");
    if (!inner)
        return {};
    const QByteArray data = PaidRequest::decoded(member(*inner, "data"));
    const Json *type = either(*inner, "mimeType", "mime_type");
    // Empty data counts as no datum at all, while a missing type is let through as an empty text
    // that the caller has to cope with.
    return data.isEmpty() ? std::nullopt : std::optional(Datum{data, type && type->is_string() ? type->get<QString>() : QString()});
}

GoogleGeneration::Sound GoogleGeneration::sound(const Json &body, const QString &model, const QString &apiKey,
    std::chrono::milliseconds silence, const std::function<void(const QString &)> &onRetry)
{
    const Answer made = answer(body, model, apiKey, silence, onRetry);
    std::optional<Datum> sound;
    QStringList texts;
    for (const Json &part : made.parts) {
        if (const std::optional<QString> words = text(part, "text"))
            texts.append(*words);
        // The first sound wins. The loop still runs to the end, since text may follow it.
        if (!sound)
            sound = datum(part);
    }
    if (!sound)
        throw nothing("sound", made.finish);
    return {*sound, texts.join('\n').trimmed(), made.usage};
}

MediaFailure GoogleGeneration::nothing(const QString &wanted, const QString &finish)
{
    // These reasons give a blocked failure. Another one, such as "MAX_TOKENS", is put in brackets
    // after a plain sentence, and the failure isn't marked as blocked.
    static const QStringList filters{"SAFETY", "PROHIBITED_CONTENT", "RECITATION", "BLOCKLIST", "IMAGE_SAFETY"};
    if (filters.contains(finish))
        return filtered(finish);
    return MediaFailure("Google answered without any " + wanted + (finish.isEmpty() ? "." : " (" + finish + ")."));
}
