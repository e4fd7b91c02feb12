#pragma once

#include "Providers/AddedModel.h"
#include "Providers/Media/MediaFailure.h"

// A model that makes pictures.
struct ImageModel {
    QString provider{};
    QString id{};
    QString name{};
    QString use{}; // what it is good for, in a few words
    ModelQuality quality{};

    QString reference() const { return provider + '/' + id; }
    bool operator==(const ImageModel &) const = default;
};

// A picture that goes with a request.
struct ImageInput {
    QString fileName{};
    QString mediaType{};
    QByteArray data{};
    bool operator==(const ImageInput &) const = default;
};

// One picture to make, or to change when pictures come with it.
struct ImageRequest {
    enum class Format { PNG, JPEG, WebP, SVG, GIF };

    ImageModel model{};
    QString prompt{};
    std::optional<QString> size{}; // "1024x1536"; the vendor chooses when absent
    std::optional<QString> quality{}; // "low", "medium", "high", "xhigh" or "max"
    std::optional<QString> complexity{}; // "low", "medium" or "high"
    Format format{};
    bool transparent = false; // only for PNG and WebP
    std::optional<int> frames{}; // of a GIF
    std::optional<int> frameMilliseconds{};
    std::optional<QString> author{}; // the model that writes the shapes of an SVG
    QList<ImageInput> images{};
    std::optional<QByteArray> markup{}; // a PNG of marks that show where to change the picture
    bool operator==(const ImageRequest &) const = default;
};
template <>
inline constexpr auto namesOf<ImageRequest::Format> = std::array{"png", "jpeg", "webp", "svg", "gif"};

inline QString fileExtension(ImageRequest::Format format)
{
    return format == ImageRequest::Format::JPEG ? "jpg" : nameOf(format);
}

struct ImageResult {
    QByteArray data{};
    ImageRequest::Format format{};
    qint64 inputTokens = 0;
    qint64 outputTokens = 0;
    qint64 svgTokens = 0; // all those of the model that wrote an SVG
    bool operator==(const ImageResult &) const = default;
};

using ImageFailure = MediaFailure;

// The models that can make pictures here.
namespace ImageModels {

const QList<ImageModel> &all();
const ImageModel &standard(bool draft);

// By its reference or its ID; the hosted model by its reference alone. Letter case doesn't count.
std::optional<ImageModel> named(const QString &name);

// What the model can't make of this request: "an SVG". Nothing when it can make it.
std::optional<QString> lack(const ImageModel &model, const ImageRequest &request);

}
