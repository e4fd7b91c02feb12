#pragma once

#include <QPainterPath>

// The height lines of a smooth land that is the same everywhere: a larger map shows more of it.
namespace Contours {

struct Lines {
    QPainterPath fine;
    QPainterPath bold; // every fifth level
};

Lines lines(const QSizeF &size);

}
