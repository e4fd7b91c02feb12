#pragma once

#include "Themes/Plate.h"

// The light within the card of the launch screen.
class LaunchGlow : public Plate {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(QList<QColor>, colours) // from the middle outwards

public:
    using Plate::Plate;

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
    std::optional<qreal> end() const override { return {}; }
};
