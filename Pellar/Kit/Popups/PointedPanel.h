#pragma once

#include "Themes/Plate.h"

// The panel that opens below a toolbar: a point at its top edge rises towards the button that opened it.
class PointedPanelShape : public Plate {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(double, pointerWidth, 36)
    DRAWN(double, pointerOffset, 0) // from the middle to the right; may be animated

public:
    static constexpr qreal pointerHeight = 11;

    using Plate::Plate;
    QPainterPath path(const QRectF &rectangle) const;

protected:
    QPainterPath outline(const QRectF &rectangle, qreal inset) const override;
    std::optional<qreal> end() const override { return {}; }
};
