#include "Kit/Popups/PointedPanel.h"

QPainterPath PointedPanelShape::path(const QRectF &rectangle) const
{
    if (rectangle.width() <= 0 || rectangle.height() <= pointerHeight)
        return {};
    const QRectF body = rectangle.adjusted(0, pointerHeight, 0, 0);
    const qreal corner = std::min(radius(), std::min(body.width(), body.height()) / 2), half = pointerWidth() / 2;
    // The point keeps clear of the round corners.
    const qreal first = body.left() + corner + half + 2, last = std::max(first, body.right() - corner - half - 2);
    const qreal tip = std::clamp(body.center().x() + pointerOffset(), first, last);

    QPainterPath path({body.left() + corner, body.top()});
    path.lineTo(tip - half, body.top());
    path.cubicTo(tip - 0.45 * half, body.top(), tip - 0.3 * half, rectangle.top(), tip, rectangle.top());
    path.cubicTo(tip + 0.3 * half, rectangle.top(), tip + 0.45 * half, body.top(), tip + half, body.top());
    path.lineTo(body.right() - corner, body.top());
    path.quadTo(body.topRight(), {body.right(), body.top() + corner});
    path.lineTo(body.right(), body.bottom() - corner);
    path.quadTo(body.bottomRight(), {body.right() - corner, body.bottom()});
    path.lineTo(body.left() + corner, body.bottom());
    path.quadTo(body.bottomLeft(), {body.left(), body.bottom() - corner});
    path.lineTo(body.left(), body.top() + corner);
    path.quadTo(body.topLeft(), {body.left() + corner, body.top()});
    path.closeSubpath();
    return path;
}

QPainterPath PointedPanelShape::outline(const QRectF &rectangle, qreal inset) const
{
    return path(rectangle.adjusted(inset, inset, -inset, -inset));
}
