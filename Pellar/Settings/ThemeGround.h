#pragma once

#include "Themes/Drawing.h"
#include "Themes/Theme.h"

// A small picture of the background that a theme gives its windows.
class ThemeGround : public Drawing {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(Theme, theme, Theme::fallback())
    DRAWN(double, radius, 9)

public:
    using Drawing::Drawing;

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
};
