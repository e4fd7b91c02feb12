#pragma once

#include "Themes/Plate.h"

// A picture that comes with the program, by its area and name: "Shared/Pellar". It fills its place, and may fade out toward the lower
// edge.
class Artwork : public Plate {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(QString, name)
    DRAWN(double, fadesFrom, 1) // a fraction of the height

public:
    using Plate::Plate;

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
    std::optional<qreal> end() const override { return {}; }
};
