#include "Themes/TopFade.h"

#include <QPainter>
#include <QQuickWindow>

TopFade::TopFade(QQuickItem *parent) : Drawing(parent)
{
    setImplicitHeight(30);
}

void TopFade::setBackground(Background *background)
{
    if (background_ == background)
        return;
    if (background_)
        background_->disconnect(this);
    background_ = background;
    if (background)
        connect(background, &Background::pictureChanged, this, &TopFade::redraw);
    redraw();
    emit backgroundChanged();
}

QRectF TopFade::place() const
{
    return background() ? mapRectToItem(background(), boundingRect()) : QRectF();
}

void TopFade::draw(QPainter &painter, const QSizeF &size) const
{
    if (!background() || background()->picture().isNull())
        return;
    const QRectF fading(0, 0, size.width() - sparing(), size.height());
    const QSizeF picture = background()->picture().size(), whole = background()->size();
    const QRectF at = place();
    const qreal across = picture.width() / whole.width(), down = picture.height() / whole.height();
    painter.drawImage(
        fading, background()->picture(), QRectF(at.x() * across, at.y() * down, fading.width() * across, fading.height() * down));
    QLinearGradient fade(fading.topLeft(), fading.bottomLeft());
    fade.setColorAt(0, Qt::black);
    fade.setColorAt(0.5, QColor(0, 0, 0, 191));
    fade.setColorAt(1, Qt::transparent);
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    painter.fillRect(fading, fade);
}

void TopFade::itemChange(ItemChange change, const ItemChangeData &data)
{
    if (change == ItemSceneChange) {
        if (window())
            window()->disconnect(this);
        if (data.window)
            connect(data.window, &QQuickWindow::afterAnimating, this, &TopFade::follow);
    }
    Drawing::itemChange(change, data);
}

// What moves may be any view around it, so the place is looked at before each frame.
void TopFade::follow()
{
    if (drawnAt_ == place())
        return;
    drawnAt_ = place();
    redraw();
}
