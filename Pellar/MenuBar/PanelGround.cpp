/*
 * Draws a panel's background from a picture that is painted again only when theme, backdrop, size
 * or scale differ from last time.
 */
#include "MenuBar/PanelGround.h"

#include "Themes/Background.h"

#include <QPainter>

void PanelGround::draw(QPainter &painter, const QSizeF &size) const
{
    const Picture wanted{theme(), backdrop(), size, painter.transform().m11()};
    if (painted_ != wanted) {
        picture_ = Background::paint(wanted.theme, wanted.backdrop, false, size, wanted.scale);
        painted_ = wanted;
    }
    QBrush brush(picture_);
    // Shrinks the picture by the scale it was painted for: at 2, to half.
    brush.setTransform(QTransform::fromScale(1 / wanted.scale, 1 / wanted.scale));
    fillsAll() ? painter.fillRect(QRectF({}, size), brush) : painter.fillPath(outline(), brush);
    painter.setClipPath(outline());
    painter.strokePath(outline(), QPen(theme().primary(0.14), 2)); // its inner half
}
