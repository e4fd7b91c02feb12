#pragma once

#include "Themes/Drawing.h"
#include "Themes/Theme.h"

// Ribbons of light over the background of the window, where it shows little else.
class HomeWaves : public Drawing {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(Theme, theme, Theme::fallback())

public:
    using Drawing::Drawing;

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
};
