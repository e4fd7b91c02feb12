#include "Kit/FileDrags.h"

#include "Themes/Symbol.h"
#include "Themes/ThemeChoice.h"

#include <QDrag>
#include <QFileIconProvider>
#include <QGuiApplication>
#include <QMimeData>
#include <QPainter>
#include <QPainterPath>
#include <QQuickWindow>

void FileDrags::begin(const QString &file, QQuickItem *from)
{
    const auto drag = [file, from] {
        auto *drag = new QDrag(from->window());
        auto *data = new QMimeData;
        data->setUrls({QUrl::fromLocalFile(file)});
        drag->setMimeData(data);
        drag->setPixmap(picture(file, from->window()->effectiveDevicePixelRatio()));
        drag->exec(Qt::CopyAction);
    };
    QMetaObject::invokeMethod(from, drag, Qt::QueuedConnection); // it waits for the drop
}

// The file's icon and name on a small card.
QPixmap FileDrags::picture(const QString &file, qreal scale)
{
    QFont font = QGuiApplication::font();
    font.setPixelSize(12);
    const QFontMetricsF metrics(font);
    const QString name = metrics.elidedText(QFileInfo(file).fileName(), Qt::ElideMiddle, 220);
    const QSizeF size(8 + 30 + 7 + std::ceil(metrics.horizontalAdvance(name)) + 8, 40);

    QPixmap picture((size * scale).toSize());
    picture.setDevicePixelRatio(scale);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const Theme &theme = Theme::named(ThemeChoice::shared().name());
    QPainterPath card;
    card.addRoundedRect(QRectF({}, size), 8, 8);
    painter.fillPath(card, theme.glass().bottom);
    const QIcon icon = QFileIconProvider().icon(QFileInfo(file));
    if (!icon.isNull()) {
        icon.paint(&painter, QRect(8, 5, 30, 30));
    } else { // a desktop without icons
        const QPainterPath symbol = Symbol::outline(QFileInfo(file).isDir() ? "folder" : "doc");
        painter.fillPath(QTransform::fromTranslate(8, 5).scale(30 / Symbol::square, 30 / Symbol::square).map(symbol), theme.ink.colour());
    }
    painter.setFont(font);
    painter.setPen(theme.ink.colour());
    painter.drawText(QRectF(45, 0, size.width() - 45, size.height()), Qt::AlignVCenter, name);
    return picture;
}
