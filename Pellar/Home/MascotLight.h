#pragma once

#include "Themes/Drawing.h"
#include "Themes/Theme.h"

// The soft pool of light, and the shadow in it, in which the mascot stands.
class MascotLight : public Drawing {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(Theme, theme, Theme::fallback())

public:
    using Drawing::Drawing;

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
};
