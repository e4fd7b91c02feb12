#pragma once

#include "Themes/Plate.h"

#include <QFont>

// Large words that shimmer: their colour goes to another and back, from corner to corner, or once, from top to bottom.
class GlowingWords : public Plate {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(QString, text)
    DRAWN(QFont, font)
    DRAWN(QColor, color)
    DRAWN(QColor, middle)
    DRAWN(bool, runsDown, false)

public:
    explicit GlowingWords(QQuickItem *parent = nullptr);

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
    QPainterPath outline(const QRectF &rectangle, qreal inset) const override;
    std::optional<qreal> end() const override { return {}; }
};
