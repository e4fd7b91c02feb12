#pragma once

#include "Themes/Drawing.h"

#include <QPainter>

// A light that fades outward.
class Glow : public Drawing {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(QColor, color)
    DRAWN(double, strength, 0)

public:
    using Drawing::Drawing;

protected:
    void draw(QPainter &painter, const QSizeF &size) const override
    {
        QColor middle = color(), edge = color();
        middle.setAlphaF(float(strength()));
        edge.setAlphaF(0);
        QRadialGradient light({size.width() / 2, size.height() / 2}, std::min(size.width(), size.height()) / 2);
        light.setColorAt(0, middle);
        light.setColorAt(1, edge);
        painter.fillRect(QRectF({}, size), light);
    }
};
