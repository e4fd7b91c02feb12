#include "Kit/Surfaces/SpinnerDrawing.h"

#include <QPainter>

void SpinnerDrawing::draw(QPainter &painter, const QSizeF &size) const
{
    constexpr int spokes = 8;
    const qreal radius = size.width() / 2;
    painter.translate(radius, size.height() / 2);
    for (int spoke = 0; spoke < spokes; ++spoke) {
        QColor colour = color();
        const int age = (step() - spoke + spokes) % spokes;
        colour.setAlphaF(colour.alphaF() * (1 - 0.8 * age / (spokes - 1)));
        painter.setPen(QPen(colour, radius * 0.24, Qt::SolidLine, Qt::RoundCap));
        painter.save();
        painter.rotate(360.0 / spokes * spoke);
        painter.drawLine(QPointF(0, -radius * 0.48), QPointF(0, -radius * 0.86));
        painter.restore();
    }
}
