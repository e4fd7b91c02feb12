#include "App/LaunchGlow.h"

#include <QPainter>

void LaunchGlow::draw(QPainter &painter, const QSizeF &size) const
{
    QRadialGradient light(QPointF(size.width() / 2, size.height() * 0.4), 340);
    for (qsizetype at = 0; at < colours().size(); ++at)
        light.setColorAt(double(at) / (colours().size() - 1), colours()[at]);
    painter.fillPath(outline(QRectF({}, size), 0), light);
}
