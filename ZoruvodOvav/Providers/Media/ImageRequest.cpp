/*
 * Holds the list of image models and answers questions about it. `standard` and `named` pick from
 * the list, `named` also knowing the hosted model, and `lack` says what a chosen model can't make
 * of a request.
 */
#include "Providers/Media/ImageRequest.h"

#include "Providers/Cloud/CloudInference.h"

const QList<ImageModel> &ImageModels::all()
{
    static const QString drafts = "fast, for drafts and trying things";
    // The order matters: `standard` takes its models from the first two places.
    static const QList<ImageModel> all{
        {"openai", "gpt-image-2.6-flare", "GPT Image 2.6 Flare", drafts, ModelQuality::Economic},
        {"openai", "gpt-image-2.6-sunburst", "GPT Image 2.6 Sunburst", "detailed, for finished work and exact changes",
            ModelQuality::Premium},
        {"google", "gemini-3.1-flash-image", "Gemini 3.1 Flash Image", drafts, ModelQuality::Economic},
        {"google", "gemini-3-pro-image", "Gemini 3 Pro Image", "detailed, for finished work and text in pictures", ModelQuality::Premium},
    };
    return all;
}

const ImageModel &ImageModels::standard(bool draft)
{
    return all()[draft ? 0 : 1];
}

std::optional<ImageModel> ImageModels::named(const QString &name)
{
    const QString lower = name.toLower();
    // The name is in lower case by now but the references and IDs aren't changed, so a model whose
    // ID has capitals would never be found.
    if (lower == CloudInference::image().reference())
        return CloudInference::image();
    for (const ImageModel &model : all())
        if (lower == model.reference() || lower == model.id)
            return model;
    return {};
}

std::optional<QString> ImageModels::lack(const ImageModel &model, const ImageRequest &request)
{
    // Limits are known for Google's models alone; other providers get no objection here.
    if (model.provider != "google")
        return {};
    switch (request.format) {
    case ImageRequest::Format::SVG:
        return "an SVG";
    case ImageRequest::Format::GIF:
        return "an animated GIF";
    case ImageRequest::Format::WebP:
        return "a WebP picture";
    case ImageRequest::Format::PNG:
    case ImageRequest::Format::JPEG:
        break;
    }
    // Reached for PNG and JPEG only: a format that can't be made is named before the background
    // is.
    return request.transparent ? std::optional<QString>("a picture with a see-through background") : std::nullopt;
}
