/*
 * Makes pictures with Gemini models, which take an aspect ratio and a size class instead of
 * pixels. `shape` does that translation for `problem`, `cost` and the request's body alike, so the
 * check, the price and the request agree on what is asked for. `make` sends the body, picks one
 * picture from the parts and brings it into the wanted format. It doesn't call `problem` itself:
 * the caller has to do so first.
 */
#include "Providers/Media/GoogleImages.h"

#include "Formats/Media/ImageMarkup.h"
#include "Platform/Json.h"
#include "Providers/Media/GoogleGeneration.h"

#include <cmath>

using namespace std::chrono_literals;
using Format = ImageRequest::Format;

std::optional<GoogleImages::Shape> GoogleImages::shape(const QString &size)
{
    QList<double> sides;
    for (const QString &piece : size.toLower().split('x', Qt::SkipEmptyParts)) {
        bool isNumber = false;
        const double side = piece.toDouble(&isNumber);
        if (isNumber && std::isfinite(side))
            sides.append(side);
    }
    // Besides refusing tiny sizes, the lower bound keeps zero and negative sides away from the
    // division and the logarithm below.
    if (sides.size() != 2 || std::min(sides[0], sides[1]) < 64)
        return {};
    static const QList<std::pair<int, int>> shapes{{1, 1}, {3, 2}, {2, 3}, {4, 3}, {3, 4}, {5, 4}, {4, 5}, {16, 9}, {9, 16}, {21, 9}};
    // Logarithms make a ratio and its reverse equally far from a square, so upright and wide sizes
    // are treated alike. 1920x1080 gives about 1.78, nearest to 16:9, and its longer side of 1920
    // makes it "2K". 1536x1024 gives "3:2" and "1K".
    const double wanted = std::log(sides[0] / sides[1]);
    const auto nearest = std::ranges::min_element(
        shapes, {}, [&](const auto &shape) { return std::abs(std::log(double(shape.first) / shape.second) - wanted); });
    const double longer = std::max(sides[0], sides[1]);
    return Shape{QString("%1:%2").arg(nearest->first).arg(nearest->second), longer <= 1536 ? "1K" : longer <= 2400 ? "2K" : "4K"};
}

std::optional<QString> GoogleImages::problem(const ImageRequest &request)
{
    if (request.format != Format::PNG && request.format != Format::JPEG)
        return request.model.name +
            " makes png and jpeg pictures. An svg, a gif or a webp needs OpenAI's image models (the agent's sketch and image models "
            "decide which are used).";
    if (request.transparent)
        return request.model.name + " can't leave the background see-through. That needs OpenAI's image models.";
    // No size at all is fine: only a text that `shape` can't read is turned down.
    if (request.size && !shape(*request.size))
        return "A size is width by height in pixels, such as 1536x1024: the nearest shape these models make is used.";
    return {};
}

double GoogleImages::cost(const ImageRequest &request)
{
    static const QMap<QString, QMap<QString, double>> prices{
        {"gemini-3.1-flash-image", {{"1K", 0.067}, {"2K", 0.101}, {"4K", 0.151}}},
        {"gemini-3-pro-image", {{"1K", 0.134}, {"2K", 0.134}, {"4K", 0.24}}},
    };
    // Without a size the price is that of "1K". A 2048x2048 picture by gemini-3-pro-image is "2K"
    // and costs 0.134. An unknown model finds an empty inner map, hence 0.
    const std::optional<Shape> wanted = request.size ? shape(*request.size) : std::nullopt;
    return prices.value(request.model.id).value(wanted ? wanted->imageSize : "1K");
}

static Json body(const ImageRequest &request)
{
    Json parts = Json::array();
    const auto add = [&](const QString &type, const QByteArray &data) {
        parts.push_back(Json{{"inlineData", {{"mimeType", type}, {"data", data.toBase64().toStdString()}}}});
    };
    for (const ImageInput &picture : request.images)
        add(picture.mediaType, picture.data);
    // The marks follow the pictures they belong to, and the prompt comes after them all.
    if (request.markup)
        add("image/png", *request.markup);
    parts.push_back(Json{{"text", request.prompt}});
    Json config{{"responseModalities", Json::array({"IMAGE"})}};
    // Without a size the whole imageConfig stays out, which leaves the shape to the model.
    if (const std::optional<GoogleImages::Shape> wanted = request.size ? GoogleImages::shape(*request.size) : std::nullopt)
        config["imageConfig"] = {{"aspectRatio", wanted->aspectRatio}, {"imageSize", wanted->imageSize}};
    return {{"contents", Json::array({Json{{"role", "user"}, {"parts", parts}}})}, {"generationConfig", config}};
}

// The last picture counts: those before it may be drafts, above all the ones among the model's thoughts.
static std::optional<GoogleGeneration::Datum> pictureIn(const Json &parts)
{
    std::optional<GoogleGeneration::Datum> draft, finished;
    for (const Json &part : parts)
        if (const std::optional<GoogleGeneration::Datum> picture = GoogleGeneration::datum(part))
            (JsonObject::boolean(part, "thought").value_or(false) ? draft : finished) = picture;
    return finished ? finished : draft;
}

static std::optional<QByteArray> inFormat(const GoogleGeneration::Datum &picture, Format format)
{
    // An empty type counts as not PNG: it is converted when a PNG is wanted, and passed on
    // untouched when a JPEG is. Bytes that already fit aren't encoded again, and a conversion may
    // give nothing, which `make` reports.
    const bool isPNG = picture.type.contains("png");
    if (format == Format::PNG && !isPNG)
        return ImageMarkup::cropped(picture.data, QRectF(0, 0, 1, 1));
    return format == Format::JPEG && isPNG ? ImageMarkup::preview(picture.data, 8192) : picture.data;
}

ImageResult GoogleImages::make(const ImageRequest &request, const QString &apiKey, const std::function<void(const QString &)> &onRetry)
{
    const GoogleGeneration::Answer answer = GoogleGeneration::answer(body(request), request.model.id, apiKey, 600s, onRetry);
    const std::optional<GoogleGeneration::Datum> picture = pictureIn(answer.parts);
    // The finish reason decides whether this becomes a blocked failure or a plain one.
    if (!picture)
        throw GoogleGeneration::nothing("picture", answer.finish);
    const std::optional<QByteArray> data = inFormat(*picture, request.format);
    if (!data)
        throw ImageFailure("Google sent a picture that couldn't be read.");
    // A count that is missing from the usage is reported as 0.
    const auto tokens = [&](const char *name) { return JsonObject::integer(answer.usage, name).value_or(0); };
    return {
        .data = *data, .format = request.format, .inputTokens = tokens("promptTokenCount"), .outputTokens = tokens("candidatesTokenCount")};
}
