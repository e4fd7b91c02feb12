#pragma once

#include "Themes/Drawing.h"

#include <QColor>

// Eight spokes, the one at `step` the strongest.
class SpinnerDrawing : public Drawing {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(int, step, 0)
    DRAWN(QColor, color)

public:
    using Drawing::Drawing;

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
};
