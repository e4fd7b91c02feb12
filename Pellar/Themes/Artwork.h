#pragma once

#include "Themes/Plate.h"
#include "Themes/Theme.h"

// A picture that comes with the program, by its area and name: "Shared/Pellar". It fills its place, or fits into it, and may fade out
// toward the lower edge. Its file may name the colours of a theme, which it is then drawn in: fill="{accent}".
class Artwork : public Plate {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(QString, name)
    DRAWN(double, fadesFrom, 1) // a fraction of the height
    DRAWN(bool, fits, false)
    DRAWN(Theme, theme, Theme::fallback())

public:
    using Plate::Plate;

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
    std::optional<qreal> end() const override { return {}; }
};
