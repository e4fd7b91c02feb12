#pragma once

#include "Themes/Backdrop.h"
#include "Themes/Drawing.h"
#include "Themes/Theme.h"

#include <QPainterPath>

// The background of the panel: that of the other windows, cut to an outline, with a line along its edge.
class PanelGround : public Drawing {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(Theme, theme, Theme::fallback())
    DRAWN(Backdrop, backdrop)
    DRAWN(QPainterPath, outline)
    DRAWN(bool, fillsAll, false) // what is beyond the outline, too

public:
    using Drawing::Drawing;

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;

private:
    struct Picture {
        Theme theme;
        Backdrop backdrop;
        QSizeF size;
        qreal scale;
        bool operator==(const Picture &) const = default;
    };
    mutable std::optional<Picture> painted_; // the panel points somewhere else more often than it looks different
    mutable QImage picture_;
};
