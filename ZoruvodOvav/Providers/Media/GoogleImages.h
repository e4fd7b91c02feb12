#pragma once

#include "Providers/Media/ImageRequest.h"

#include <functional>

// Pictures made by Google's Gemini models.
namespace GoogleImages {

// What the model is asked for in place of a size in pixels.
struct Shape {
    QString aspectRatio; // "3:2"
    QString imageSize; // "1K", "2K" or "4K"
    bool operator==(const Shape &) const = default;
};

// The nearest shape to a size such as "1536x1024"; nothing for a text that is no such size.
std::optional<Shape> shape(const QString &size);

// The sentence that says why the request's model can't make it. To be asked before anybody pays.
std::optional<QString> problem(const ImageRequest &request);

// Dollars, known beforehand. 0 for a model without a price.
double cost(const ImageRequest &request);

// Blocks until the picture is there, in the format that was asked for: up to ten minutes of silence are usual. Throws `ImageFailure`,
// whose sentence tells the agent what to do next, or `Cancelled`; stopped in the middle, it may be paid for all the same.
ImageResult make(const ImageRequest &request, const QString &apiKey, const std::function<void(const QString &)> &onRetry = {});

}
