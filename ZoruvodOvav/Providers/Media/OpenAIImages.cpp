/*
 * Makes or changes a picture through OpenAI's image API. `fields` collects what both kinds of
 * request share: `post` sends it as JSON when no pictures come along, and otherwise as a multipart
 * form built by `form`. `make` reads the reply and either returns the first picture with its token
 * counts or throws an `ImageFailure`. In one case it starts over, without the author of an SVG.
 * `problem` checks a size separately and isn't called on the way.
 */
#include "Providers/Media/OpenAIImages.h"

#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Providers/Media/PaidRequest.h"
#include "Web/MultipartForm.h"

#include <QFileInfo>

using namespace std::chrono_literals;
using JsonObject::integer, JsonObject::list, JsonObject::member, JsonObject::object, JsonObject::text;
using Format = ImageRequest::Format;

static const QString warning =
    "It may have been made and charged all the same. Try once more; if it fails again, give it fewer references, or tell the user.";

std::optional<QString> OpenAIImages::problem(const QString &size, bool isAnimated)
{
    const QStringList pieces = size.toLower().split('x', Qt::SkipEmptyParts);
    bool isWidth = false, isHeight = false;
    // A missing piece reads as an empty text, which fails the conversion. So "1024" alone is
    // turned down like "1024xabc".
    const qint64 width = pieces.value(0).toInt(&isWidth), height = pieces.value(1).toInt(&isHeight);
    if (pieces.size() != 2 || !isWidth || !isHeight)
        return "A size is WIDTHxHEIGHT, such as 1536x1024.";
    // Sorted, so that the limits below hold for upright and wide sizes alike. The test for less
    // than 1 is needed because 0 and negative numbers can be multiples of 16 too.
    const auto [shorter, longer] = std::minmax(width, height);
    if (shorter < 1 || width % 16 != 0 || height % 16 != 0)
        return "Both edges of a size must be multiples of 16.";
    if (longer > 3840)
        return "No edge can be longer than 3840.";
    // 3072x1024 is just allowed, since 3 * 1024 = 3072; 3088x1024 isn't.
    if (3 * shorter < longer)
        return "The long edge can be at most 3 times the short one.";
    // The total is checked for still pictures only: 512x512 has 262,144 pixels and passes just
    // when animated. The rules above hold for both.
    if (isAnimated || (width * height >= 655'360 && width * height <= 8'294'400))
        return {};
    return "A size needs 655,360 to 8,294,400 pixels in all (1024x1024 has 1,048,576).";
}

static Json fields(const ImageRequest &request)
{
    Json fields{{"model", request.model.id}, {"prompt", request.prompt}, {"output_format", nameOf(request.format)}};
    // Leaves out what the request doesn't set, instead of sending null, so that OpenAI's own
    // default applies.
    const auto add = [&](const char *name, const auto &value) {
        if (value)
            fields[name] = *value;
    };
    if (request.format == Format::SVG && request.author)
        fields["svg"] = {{"model", *request.author}};
    add("size", request.size);
    add("quality", request.quality);
    add("complexity", request.complexity);
    if (request.transparent)
        fields["background"] = "transparent";
    if (request.format == Format::GIF) {
        add("frame_count", request.frames);
        add("frame_duration_ms", request.frameMilliseconds);
    }
    return fields;
}

static MultipartForm form(const ImageRequest &request)
{
    MultipartForm form;
    // Kept in a variable because `items()` only refers to the Json: called on a temporary, it
    // could be left pointing at a value that is gone.
    const Json texts = fields(request);
    // Texts go in bare, because `dump` would put quotes around them. Numbers and objects go in as
    // their JSON text: 12 frames as "12".
    for (const auto &[name, value] : texts.items())
        form.add(QString::fromStdString(name), value.is_string() ? value.get<QString>() : QString::fromStdString(value.dump()));
    for (const ImageInput &picture : request.images) {
        // The ending follows the media type and replaces that of the file's name, so "photo.png"
        // sent as image/jpeg is named "photo.jpg". Types other than JPEG and WebP get ".png".
        const QString type = picture.mediaType, ending = type == "image/jpeg" ? ".jpg" : type == "image/webp" ? ".webp" : ".png";
        // A single picture goes under "image"; several share the name "image[]".
        form.add(
            request.images.size() == 1 ? "image" : "image[]", picture.data, QFileInfo(picture.fileName).completeBaseName() + ending, type);
    }
    if (request.markup)
        form.add("markup", *request.markup, "markup.png", "image/png");
    return form;
}

static HTTPReply post(const ImageRequest &request, const QString &apiKey, const HTTP::RetryReport &onRetry)
{
    QString path = "/v1/images/generations", contentType = "application/json";
    QByteArray body;
    if (request.images.isEmpty()) {
        Json whole = fields(request);
        whole["n"] = 1;
        body = JsonText::ordered(whole);
    } else {
        const MultipartForm changed = form(request);
        path = "/v1/images/edits";
        contentType = changed.contentType();
        body = changed.data();
    }
    // Started before the call, so the seconds in the failure's sentence cover the whole wait,
    // including any repeated tries.
    const auto start = BootClock::now();
    try {
        return PaidRequest::post("openai", path, apiKey, body, contentType, 600s, onRetry);
    } catch (const TransportFailure &failure) {
        const QString reason = failure.message().endsWith('.') ? failure.message().chopped(1) : failure.message();
        const auto seconds = std::chrono::floor<std::chrono::seconds>(BootClock::now() - start).count();
        // The texts are filled in by one call of `arg`, so a "%2" inside the reason isn't taken
        // for a place to fill. The size is rounded down: a body under 1,024 bytes shows as 0 KB.
        const QString sentence = QString("No picture came back from OpenAI: %1 (after %2 seconds; the request was %3 KB).")
                                     .arg(reason, QString::number(seconds), QString::number(body.size() / 1024));
        // Whether the request went out is passed along with the warning, since one that never left
        // can't have been charged.
        throw ImageFailure(PaidRequest::warned(sentence, failure.wasSent(), warning));
    }
}

ImageResult OpenAIImages::make(const ImageRequest &request, const QString &apiKey, const std::function<void(const QString &)> &onRetry)
{
    const HTTPReply reply = post(request, apiKey, onRetry);
    const Json said = PaidRequest::object(reply, apiKey);
    if (reply.isSuccess()) {
        const auto tokens = [&](const char *usage, const char *name) { return integer(object(said, usage), name).value_or(0); };
        const Json &pictures = list(said, "data");
        // An empty list and data that can't be decoded both end as empty bytes, so one check
        // covers them.
        const QByteArray data = pictures.empty() ? QByteArray() : PaidRequest::decoded(member(pictures.front(), "b64_json"));
        if (data.isEmpty())
            throw ImageFailure("OpenAI's answer had no image in it.");
        return {.data = data,
            .format = request.format,
            .inputTokens = tokens("usage", "input_tokens"),
            .outputTokens = tokens("usage", "output_tokens"),
            .svgTokens = tokens("svg_usage", "input_tokens") + tokens("svg_usage", "output_tokens")};
    }
    const Json &error = object(said, "error");
    const QString status = "HTTP " + QString::number(reply.status), message = text(error, "message").value_or(status + '.');
    // The model that was to write the shapes isn't there for everybody. Then OpenAI chooses one.
    if (request.author && reply.status == 400 && text(error, "param") == "svg") {
        // The copy has no author, so `fields` leaves "svg" out and this condition can't hold
        // again: the request is repeated once at most.
        ImageRequest plain = request;
        plain.author.reset();
        return make(plain, apiKey, onRetry);
    }
    // Marked as blocked, unlike the failure below, so that callers can tell that the same request
    // won't succeed later.
    if (text(error, "code") == "moderation_blocked")
        throw ImageFailure(
            "OpenAI wouldn't make this image: " + message + " Change what's asked for; sending it again as it is won't help.", true);
    throw ImageFailure(
        PaidRequest::warned("OpenAI couldn't make the image (" + status + "): " + message, HTTP::isUncertain(reply), warning));
}
