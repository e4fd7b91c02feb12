#pragma once

#include "Themes/Plate.h"
#include "Themes/Theme.h"

#include <QPainterPath>

// The outlines that join an open tab to its page. A notch is a line along the bottom that rises around one tab, with rounded
// shoulders and flared feet. Its places may be animated: the tab then slides.
class TabShape : public Drawing {
    Q_OBJECT
    QML_ANONYMOUS
    DRAWN(Ramp, fill)
    DRAWN(QList<QColor>, across) // or a fill that changes from left to right
    DRAWN(QColor, line)
    DRAWN(double, headroom, 0) // between the top and the raised tab
    DRAWN(double, radius, 8)
    DRAWN(double, flare, 7)

public:
    using Drawing::Drawing;

    virtual QPainterPath path(const QRectF &rectangle) const = 0;

protected:
    QPainterPath notch(const QRectF &rectangle, qreal left, qreal right) const;
    void draw(QPainter &painter, const QSizeF &size) const override;
};

// Tabs of equal width that fill the strip. `selected` is the place of the open one, and between two places while it slides.
class TabNotch : public TabShape {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(double, selected, 0)
    DRAWN(int, count, 1)
    DRAWN(double, margin, 0)

public:
    using TabShape::TabShape;
    QPainterPath path(const QRectF &rectangle) const override;
};

// Tabs of a given width from the left on. Closed, it can be filled: the fill is the tab and a hairline below it.
class LeadingTabNotch : public TabShape {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(double, selected, 0)
    DRAWN(double, tabWidth, 0)
    DRAWN(double, margin, 0)
    DRAWN(bool, isClosed, false)

public:
    using TabShape::TabShape;
    QPainterPath path(const QRectF &rectangle) const override;
};

// Tabs of different widths: the open one is between `leading` and `trailing`. With a ground above, the fill is all but the tab, from
// that far above the strip down to the line.
class SubtabNotch : public TabShape {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(double, leading, 0)
    DRAWN(double, trailing, 0)
    DRAWN(double, groundAbove, -1) // below zero: no ground
    DRAWN(double, groundCorner, 0) // the ground's upper corners, where it lies on a round surface

public:
    using TabShape::TabShape;
    QPainterPath path(const QRectF &rectangle) const override;

protected:
    QMarginsF reach() const override { return {0, std::max(groundAbove(), 0.0), 0, 0}; }
};

// A tab that isn't open: a box with round shoulders, with or without a floor.
class TabLid : public TabShape {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(bool, isClosed, false)

public:
    using TabShape::TabShape;
    QPainterPath path(const QRectF &rectangle) const override;
};

// A page with a rail of buttons at its left: the outline runs around the page and reaches out around the chosen button. `selected` is its
// place from the top, and between two places while it slides.
class RailJoin : public Plate {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(double, selected, 0)
    DRAWN(double, rail, 52) // how wide it is
    DRAWN(double, button, 44) // how high each is
    DRAWN(double, spacing, 8)
    DRAWN(double, inset, 57) // above the first button

public:
    using Plate::Plate;
    QPainterPath path(const QRectF &rectangle) const;

protected:
    QPainterPath outline(const QRectF &rectangle, qreal) const override { return path(rectangle); }
    std::optional<qreal> end() const override { return {}; }
};
