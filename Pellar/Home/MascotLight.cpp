/*
 * Paints a soft patch of light in the theme's wave colour, then two narrower black shadows on top
 * of it, so the order of the calls matters.
 */
#include "Home/MascotLight.h"

#include <QPainter>
#include <QRadialGradient>

// An ellipse whose edge is blurred by a part of its width.
static void drawSoft(QPainter &painter, const QPointF &middle, const QSizeF &size, double blur, QColor colour, double opacity)
{
    painter.save();
    painter.translate(middle);
    const double width = size.width() / 2 + blur, height = size.height() / 2 + blur;
    painter.scale(width, height);
    QRadialGradient gradient({}, 1);
    // The full colour ends here, as a fraction of the radius. With a width of 100, the light has a
    // height of 11 + 7 = 18 and a core of 1 - 14 / 18 = 0.22. Both shadows are thinner than their
    // blur and would go below 0, which is no valid gradient position.
    const double core = std::max(0.0, 1 - 2 * blur / height);
    for (const auto &[at, strength] :
        {std::pair{core, 1.0}, {core + (1 - core) * 0.35, 0.72}, {core + (1 - core) * 0.7, 0.2}, {1.0, 0.0}}) {
        colour.setAlphaF(float(opacity * strength));
        gradient.setColorAt(at, colour);
    }
    painter.setPen(Qt::NoPen);
    painter.setBrush(gradient);
    painter.drawEllipse(QPointF(), 1, 1);
    painter.restore();
}

void MascotLight::draw(QPainter &painter, const QSizeF &size) const
{
    const double width = size.width() / 1.24;
    const QPointF middle(size.width() / 2, size.height() / 2);
    const bool isLight = theme().isLight;
    drawSoft(painter, middle, {width * 1.1, width * 0.22}, width * 0.07, theme().wave.colour(), isLight ? 0.55 : 0.72);
    drawSoft(painter, middle, {width * 0.98, width * 0.07}, width * 0.06, Qt::black, isLight ? 0.2 : 0.45);
    drawSoft(painter, middle, {width * 0.64, width * 0.032}, width * 0.03, Qt::black, isLight ? 0.45 : 0.75);
}
