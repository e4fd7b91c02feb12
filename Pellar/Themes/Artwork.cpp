#include "Themes/Artwork.h"

#include <QPainter>
#include <QSvgRenderer>

void Artwork::draw(QPainter &painter, const QSizeF &size) const
{
    QSvgRenderer drawing(":/Pellar/" + name() + ".svg");
    QRectF place({}, drawing.viewBoxF().size().scaled(size, Qt::KeepAspectRatioByExpanding));
    place.moveCenter(QRectF({}, size).center());

    QImage picture(painter.device()->width(), painter.device()->height(), QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    QPainter fill(&picture);
    fill.setRenderHint(QPainter::Antialiasing);
    fill.setTransform(painter.transform());
    drawing.render(&fill, place);
    QLinearGradient fade(0, size.height() * fadesFrom(), 0, size.height());
    fade.setColorAt(0, Qt::black);
    fade.setColorAt(1, fadesFrom() < 1 ? Qt::transparent : Qt::black);
    fill.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    fill.fillRect(QRectF({}, size), fade);
    fill.end();

    QBrush brush(picture);
    brush.setTransform(painter.transform().inverted());
    painter.fillPath(outline(QRectF({}, size), 0), brush);
}
