#pragma once

#include "Themes/Background.h"

// Lies over the top of a scrolling list and lets it fade into the background. The list's scroll bar stays clear.
class TopFade : public Drawing {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Background *background READ background WRITE setBackground NOTIFY backgroundChanged)
    DRAWN(double, sparing, 16) // the width at the right that doesn't fade

public:
    explicit TopFade(QQuickItem *parent = nullptr);

    Background *background() const { return background_; }
    void setBackground(Background *background);
    Q_SIGNAL void backgroundChanged();

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
    void itemChange(ItemChange change, const ItemChangeData &data) override;

private:
    QRectF place() const;
    void follow();

    QPointer<Background> background_;
    QRectF drawnAt_; // on the background
};
