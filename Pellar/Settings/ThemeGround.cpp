#include "Settings/ThemeGround.h"

#include <QPainter>

void ThemeGround::draw(QPainter &painter, const QSizeF &size) const
{
    QRadialGradient light(QRectF({}, size).center(), 70);
    light.setColorAt(0, theme().glow.colour());
    light.setColorAt(0.5, theme().ground.colour());
    light.setColorAt(1, theme().edge.colour());
    painter.setPen(Qt::NoPen);
    painter.setBrush(light);
    painter.drawRoundedRect(QRectF({}, size), radius(), radius());
}
