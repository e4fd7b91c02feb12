#pragma once

#include "Themes/Drawing.h"

// The lines that lead from a row of the chart to the one above it, and past it to those that follow.
class Branches : public Drawing {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(QList<bool>, carriesOn) // for each one above it: whether others follow that one
    DRAWN(bool, isLast, false)
    DRAWN(double, step, 28) // how wide one level is
    DRAWN(QColor, line)

public:
    using Drawing::Drawing;

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
};
