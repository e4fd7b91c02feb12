#pragma once

#include "Platform/Failure.h"

#include <QByteArray>
#include <QRectF>
#include <QStringList>
#include <functional>
#include <optional>

struct SVGPictureError {
    inline static const Failure notAnSVG{"It isn't an SVG file."};
    inline static const Failure timedOut{"It took too long to draw."};
    inline static const Failure notDrawn{"It couldn't be drawn."};
};

// SVG files as JPEG pictures, drawn with their scripts off and the network shut. For work that waits.
namespace SVGPicture {

// The names of a folder's SVG files, sorted. Hidden ones don't count.
QStringList files(const QString &folder);

// 1024 by 1024 when the text names no size.
QSizeF size(const QString &text);

// The region, in fractions of the whole, with `edge` pixels on its longer side. The drawing may show other files of `readingFrom`, as far
// as `mayShow` allows.
QByteArray picture(const QString &file, const QString &readingFrom, int edge, const QRectF &region = {0, 0, 1, 1},
    const std::function<bool(const QString &file)> &mayShow = {});

// Draws each SVG file of a folder into a JPEG file beside it. Gives a sentence when that fails.
std::optional<QString> drawAll(const QString &folder);

}
