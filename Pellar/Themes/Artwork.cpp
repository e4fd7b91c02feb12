#include "Themes/Artwork.h"

#include <QFile>
#include <QPainter>
#include <QSvgRenderer>

// The drawing's text with the colours of a theme in the place of their names.
static QByteArray coloured(const QString &name, const Theme &theme)
{
    QFile file(":/Pellar/" + name + ".svg");
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QByteArray text = file.readAll();
    if (!text.contains('{'))
        return text;
    const std::pair<const char *, QColor> colours[] = {
        {"{accent}", theme.accent},
        {"{bright}", theme.headline.top},
        {"{strong}", theme.headline.bottom},
        {"{deep}", theme.chosen.bottom.darker(165)},
        {"{wave}", theme.wave.colour()},
        {"{panel}", theme.panel.colour()},
        {"{ground}", theme.ground.colour()},
        {"{ink}", theme.ink.colour()},
    };
    for (const auto &[name, colour] : colours)
        text.replace(name, colour.name().toLatin1());
    return text;
}

void Artwork::draw(QPainter &painter, const QSizeF &size) const
{
    QSvgRenderer drawing(coloured(name(), theme()));
    QRectF place({}, drawing.viewBoxF().size().scaled(size, fits() ? Qt::KeepAspectRatio : Qt::KeepAspectRatioByExpanding));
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
