#pragma once

#include "Platform/Task.h"
#include "Themes/Backdrop.h"
#include "Themes/Drawing.h"

#include <QImage>
#include <QTimer>

// The background of a window: a soft mesh of the theme's colours, the texture that the user chose, and a fine grain.
// Painted away from the main thread, once for a size; while the window is resized, the old picture is stretched.
class Background : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(Theme, theme, Theme::fallback())
    DRAWN(Backdrop, backdrop)
    DRAWN(bool, isBehindChat, false)

public:
    explicit Background(QQuickItem *parent = nullptr);

    const QImage &picture() const { return picture_; }
    Q_SIGNAL void pictureChanged();

    static QImage paint(const Theme &theme, const Backdrop &backdrop, bool isBehindChat, const QSizeF &size, qreal scale);

protected:
    void geometryChange(const QRectF &now, const QRectF &before) override;
    void itemChange(ItemChange change, const ItemChangeData &data) override;
    QSGNode *updatePaintNode(QSGNode *node, UpdatePaintNodeData *) override;

private:
    void redraw() { rest_.start(0); }
    void begin();
    void show(const QImage &picture);

    QTimer rest_; // runs out when the size has stayed the same for a moment
    Errand painting_;
    QImage picture_;
    bool isNew_ = false;
};
