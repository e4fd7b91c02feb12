#include "Kit/Surfaces/GlowingWords.h"

#include <QFontMetricsF>
#include <QPainter>

GlowingWords::GlowingWords(QQuickItem *parent) : Plate(parent)
{
    const auto fit = [this] {
        const QFontMetricsF metrics(font());
        setImplicitSize(std::ceil(metrics.horizontalAdvance(text())), std::ceil(metrics.height()));
    };
    connect(this, &GlowingWords::textChanged, this, fit);
    connect(this, &GlowingWords::fontChanged, this, fit);
}

QPainterPath GlowingWords::outline(const QRectF &rectangle, qreal) const
{
    QPainterPath words;
    words.addText(rectangle.left(), rectangle.top() + QFontMetricsF(font()).ascent(), font(), text());
    return words;
}

void GlowingWords::draw(QPainter &painter, const QSizeF &size) const
{
    const QPainterPath words = outline(QRectF({}, size), 0);
    drawShadow(painter, words);
    QLinearGradient shimmer({}, QPointF(runsDown() ? 0 : size.width(), size.height()));
    shimmer.setColorAt(0, color());
    shimmer.setColorAt(runsDown() ? 1 : 0.5, middle());
    shimmer.setColorAt(1, runsDown() ? middle() : color());
    painter.fillPath(words, shimmer);
}
