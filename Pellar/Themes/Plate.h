#pragma once

#include "Themes/Drawing.h"
#include "Themes/Theme.h"

#include <QPainterPath>

// A rounded rectangle whose fill, edges or shadow are more than one flat colour. For one flat colour a Rectangle is enough.
class Plate : public Drawing {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(Ramp, fill)
    DRAWN(Ramp, line) // one pixel wide, along the edge
    DRAWN(Ramp, innerLine) // the same, one pixel further in
    DRAWN(double, radius, 0)
    DRAWN(Qt::Edges, flatEdges) // their corners are square
    DRAWN(bool, isDiagonal, false) // the fill runs from the top left corner to the bottom right one
    DRAWN(bool, isAcross, false) // or from left to right
    DRAWN(double, brightness, 0) // added to all colours
    DRAWN(QColor, shadow)
    DRAWN(double, shadowRadius, 0)
    DRAWN(double, shadowX, 0)
    DRAWN(double, shadowY, 0)

public:
    using Drawing::Drawing;

protected:
    // The shape within a rectangle, moved inward by some pixels.
    virtual QPainterPath outline(const QRectF &rectangle, qreal inset) const;

    void draw(QPainter &painter, const QSizeF &size) const override;
    QMarginsF reach() const override;
    std::optional<qreal> end() const override;
    void drawShadow(QPainter &painter, const QPainterPath &shape) const;

private:
    QBrush brush(const Ramp &ramp, const QRectF &rectangle) const;
};
