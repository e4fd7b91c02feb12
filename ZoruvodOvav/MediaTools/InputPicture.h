#pragma once

#include "Providers/Media/ImageRequest.h"
#include "Tools/ToolContext.h"

// A picture that a call names, for a model to change or to keep to. It isn't read before it is sent.
struct InputPicture {
    QString path{};
    QString mediaType{};

    // Fails for what isn't a PNG, JPEG or WebP of the session's own that may go to a vendor.
    static InputPicture named(const QString &name, const ToolContext &context);

    QString fileName() const { return path.section('/', -1); }
    std::optional<QSize> size() const; // as it is shown

    // Ready to send, smaller where that loses nothing that counts.
    ImageInput toChange() const;
    ImageInput toKeepTo() const;

private:
    ImageInput read() const;
};
