#include "Made/Previews/FileLook.h"

#include <QPainter>
#include <QPainterPath>
#include <QQuickWindow>

FileLook::FileLook(QQuickItem *parent) : Drawing(parent)
{
    for (const auto signal : {&FileLook::fileChanged, &FileLook::edgeChanged, &FileLook::pageChanged, &FileLook::revisionChanged})
        connect(this, signal, this, &FileLook::look);
    another_.setSingleShot(true);
    another_.setInterval(150);
    connect(this, &FileLook::fileChanged, &another_, qOverload<>(&QTimer::start));
    connect(&another_, &QTimer::timeout, this, [this] {
        image_ = {};
        set_isThere(false);
        set_isRead(false);
        redraw();
    });
}

void FileLook::componentComplete()
{
    Drawing::componentComplete();
    look();
}

void FileLook::itemChange(ItemChange change, const ItemChangeData &data)
{
    Drawing::itemChange(change, data);
    if (change == ItemVisibleHasChanged || change == ItemSceneChange)
        look();
}

void FileLook::look()
{
    errand_ = {};
    if (!isComponentComplete() || !isVisible() || !window())
        return;
    const auto show = [this](const FilePicture &picture) {
        another_.stop();
        image_ = picture.image;
        set_natural(picture.size);
        set_isThere(!image_.isNull());
        set_isRead(true);
        redraw();
    };
    if (file().isEmpty()) {
        show({});
        return;
    }
    const int pixels = std::ceil(edge() * window()->effectiveDevicePixelRatio());
    errand_ = Errand([file = file(), page = page(), pixels] { return FilePicture::of(file, pixels, page); },
        [show](std::future<FilePicture> found) { show(found.get()); });
}

void FileLook::draw(QPainter &painter, const QSizeF &size) const
{
    if (image_.isNull())
        return;
    const QRectF place({}, size);
    QSizeF drawn = QSizeF(image_.size()).scaled(size, fills() ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio);
    const bool isSmall = !grows() && drawn.width() > natural().width();
    if (isSmall)
        drawn = natural();
    QRectF picture({}, drawn);
    picture.moveCenter(place.center());
    if (startsAtCorner())
        picture.moveTopLeft({});
    QPainterPath shape;
    const QRectF shown = picture & place;
    shape.addRoundedRect(shown, isSmall ? 0 : radius(), isSmall ? 0 : radius());
    if (isFlatBelow())
        shape.addRect(shown.adjusted(0, shown.height() / 2, 0, 0));
    shape.setFillRule(Qt::WindingFill);
    QBrush brush(image_);
    const double scale = picture.width() / image_.width();
    brush.setTransform(QTransform::fromTranslate(picture.x(), picture.y()).scale(scale, scale));
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.fillPath(shape, brush);
}
