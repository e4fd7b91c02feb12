#include "Kit/Tabs/TabShapes.h"

#include <QPainter>

// Adds a quarter circle to the path. Angles as on a clock face laid out for Qt: 0 is right, 90 is up.
static void turn(QPainterPath &path, const QPointF &centre, qreal radius, qreal from, qreal by)
{
    path.arcTo(centre.x() - radius, centre.y() - radius, 2 * radius, 2 * radius, from, by);
}

QPainterPath TabShape::notch(const QRectF &rectangle, qreal left, qreal right) const
{
    // Half a pixel inside, so that a line of one pixel stays whole.
    const qreal bottom = rectangle.bottom() - 0.5, top = rectangle.top() + headroom() + 0.5, rise = bottom - top;
    const qreal shoulder = std::max(0.0, std::min({rise / 2, (right - left) / 2, radius()}));
    const qreal leftFoot = std::max(0.0, std::min({rise - shoulder, left - rectangle.left(), flare()}));
    const qreal rightFoot = std::max(0.0, std::min({rise - shoulder, rectangle.right() - right, flare()}));
    QPainterPath path({rectangle.left(), bottom});
    path.lineTo(left - leftFoot, bottom);
    if (leftFoot > 0)
        turn(path, {left - leftFoot, bottom - leftFoot}, leftFoot, 270, 90);
    path.lineTo(left, top + shoulder);
    turn(path, {left + shoulder, top + shoulder}, shoulder, 180, -90);
    path.lineTo(right - shoulder, top);
    turn(path, {right - shoulder, top + shoulder}, shoulder, 90, -90);
    path.lineTo(right, bottom - rightFoot);
    if (rightFoot > 0)
        turn(path, {right + rightFoot, bottom - rightFoot}, rightFoot, 180, 90);
    path.lineTo(rectangle.right(), bottom);
    return path;
}

void TabShape::draw(QPainter &painter, const QSizeF &size) const
{
    const QPainterPath shape = path(QRectF({}, size));
    const QRectF bounds = shape.boundingRect();
    if (!across().isEmpty()) {
        QLinearGradient gradient(bounds.topLeft(), bounds.topRight());
        for (int at = 0; at < across().size(); ++at)
            gradient.setColorAt(qreal(at) / std::max<int>(across().size() - 1, 1), across()[at]);
        painter.fillPath(shape, gradient);
    } else if (fill().top.isValid()) {
        QLinearGradient gradient(bounds.topLeft(), bounds.bottomLeft());
        gradient.setColorAt(0, fill().top);
        gradient.setColorAt(fill().end, fill().bottom);
        painter.fillPath(shape, gradient);
    }
    if (line().isValid())
        painter.strokePath(shape, QPen(line(), 1, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
}

QPainterPath TabNotch::path(const QRectF &rectangle) const
{
    const qreal slot = std::max(rectangle.width() - 2 * margin(), 0.0) / std::max(count(), 1);
    const qreal left = rectangle.left() + margin() + slot * selected();
    return notch(rectangle, left, left + slot);
}

QPainterPath LeadingTabNotch::path(const QRectF &rectangle) const
{
    const qreal left = rectangle.left() + margin() + selected() * tabWidth();
    QPainterPath path = notch(rectangle, left, left + tabWidth());
    if (isClosed()) {
        path.lineTo(rectangle.bottomRight());
        path.lineTo(rectangle.bottomLeft());
        path.closeSubpath();
    }
    return path;
}

QPainterPath SubtabNotch::path(const QRectF &rectangle) const
{
    QPainterPath path = notch(rectangle, leading(), std::max(leading(), trailing()));
    if (groundAbove() >= 0) {
        // A surface's corners bend in gradually: this curve stays within them.
        const qreal top = rectangle.top() - groundAbove(), corner = groundCorner() * 1.5;
        path.lineTo(rectangle.right(), top + corner);
        path.quadTo(rectangle.right(), top, rectangle.right() - corner, top);
        path.lineTo(rectangle.left() + corner, top);
        path.quadTo(rectangle.left(), top, rectangle.left(), top + corner);
        path.closeSubpath();
    }
    return path;
}

QPainterPath TabLid::path(const QRectF &rectangle) const
{
    const qreal bottom = rectangle.bottom() - 0.5, top = rectangle.top() + 0.5;
    const qreal shoulder = std::max(0.0, std::min({(bottom - top) / 2, rectangle.width() / 2, radius()}));
    QPainterPath path({rectangle.left(), bottom});
    path.lineTo(rectangle.left(), top + shoulder);
    turn(path, {rectangle.left() + shoulder, top + shoulder}, shoulder, 180, -90);
    path.lineTo(rectangle.right() - shoulder, top);
    turn(path, {rectangle.right() - shoulder, top + shoulder}, shoulder, 90, -90);
    path.lineTo(rectangle.right(), bottom);
    if (isClosed())
        path.closeSubpath();
    return path;
}

QPainterPath RailJoin::path(const QRectF &rectangle) const
{
    const QRectF whole = rectangle.adjusted(0.5, 0.5, -0.5, -0.5);
    const qreal right = whole.right(), top = whole.top(), bottom = whole.bottom(), page = whole.left() + rail();
    const qreal corner = std::max(0.0, std::min({12.0, (right - page) / 2, whole.height() / 2}));
    const qreal tabTop = std::min(top + inset() + selected() * (button() + spacing()), bottom - corner - button());
    const qreal tabBottom = tabTop + button(), tabLeft = whole.left();
    const qreal shoulder = std::min({10.0, rail() / 2, button() / 2});
    const qreal above = std::max(0.0, std::min({10.0, rail() - shoulder, tabTop - (top + corner)}));
    const qreal below = std::max(0.0, std::min({10.0, rail() - shoulder, bottom - corner - tabBottom}));

    QPainterPath path({page + corner, top});
    const auto bend = [&](qreal x, qreal y, qreal radius, qreal from, qreal by) {
        if (radius > 0)
            turn(path, {x, y}, radius, from, by);
    };
    path.lineTo(right - corner, top);
    bend(right - corner, top + corner, corner, 90, -90);
    path.lineTo(right, bottom - corner);
    bend(right - corner, bottom - corner, corner, 0, -90);
    path.lineTo(page + corner, bottom);
    bend(page + corner, bottom - corner, corner, 270, -90);
    path.lineTo(page, tabBottom + below);
    bend(page - below, tabBottom + below, below, 0, 90);
    path.lineTo(tabLeft + shoulder, tabBottom);
    bend(tabLeft + shoulder, tabBottom - shoulder, shoulder, 270, -90);
    path.lineTo(tabLeft, tabTop + shoulder);
    bend(tabLeft + shoulder, tabTop + shoulder, shoulder, 180, -90);
    path.lineTo(page - above, tabTop);
    bend(page - above, tabTop - above, above, 270, 90);
    path.lineTo(page, top + corner);
    bend(page + corner, top + corner, corner, 180, -90);
    path.closeSubpath();
    return path;
}
