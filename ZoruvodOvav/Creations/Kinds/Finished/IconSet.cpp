#include "Creations/Kinds/Finished/IconSet.h"

#include "Formats/Media/ImageMarkup.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"

#include <QBuffer>
#include <QColorSpace>
#include <QFileInfo>
#include <QPainter>
#include <QPainterPath>

static QImage scaled(const QImage &picture, qreal size)
{
    return picture.scaled(qRound(size), qRound(size), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

// With round corners and a margin, as computers show it.
static QImage rounded(const QImage &picture, int size)
{
    const qreal inset = size * 100.0 / 1024, radius = size * 185.0 / 1024;
    const QRectF place = QRectF(0, 0, size, size).adjusted(inset, inset, -inset, -inset);
    QImage icon(size, size, QImage::Format_ARGB32_Premultiplied);
    icon.fill(Qt::transparent);
    const QImage inside = scaled(picture, std::ceil(place.width()));
    QBrush brush(inside);
    brush.setTransform(QTransform::fromTranslate(inset, inset).scale(place.width() / inside.width(), place.height() / inside.height()));
    QPainter painter(&icon);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setPen(Qt::NoPen);
    painter.setBrush(brush);
    painter.drawRoundedRect(place, radius, radius);
    return icon;
}

static void save(QImage icon, const QString &file)
{
    icon.setColorSpace(QColorSpace::SRgb);
    QByteArray data;
    QBuffer buffer(&data);
    buffer.open(QIODevice::WriteOnly);
    if (!icon.convertToFormat(QImage::Format_ARGB32).save(&buffer, "png"))
        throw Failure("The icon couldn't be written.");
    Files::write(file, data);
}

void IconSet::write(const QString &file, const QString &folder)
{
    QImage picture = ImageMarkup::read(file);
    const QString name = QFileInfo(file).fileName();
    if (picture.isNull())
        throw Failure(name + " isn't a picture that can be read.");
    if (picture.width() != picture.height() || picture.width() < 512)
        throw Failure(QString("An icon's picture is square, 1024 by 1024 pixels: %1 is %2 by %3.")
                          .arg(name, QString::number(picture.width()), QString::number(picture.height())));
    picture.convertTo(QImage::Format_ARGB32_Premultiplied);
    picture.convertToColorSpace(QColorSpace::SRgb);
    Files::makeFolder(folder);
    save(scaled(picture, 1024), folder + "/icon-ios.png");
    Json images = Json::array({{{"filename", "icon-ios.png"}, {"idiom", "universal"}, {"platform", "ios"}, {"size", "1024x1024"}}});
    for (const int base : {16, 32, 128, 256, 512})
        for (const int scale : {1, 2}) {
            const QString icon = "icon-mac-" + QString::number(base * scale) + ".png", size = QString::number(base);
            save(rounded(picture, base * scale), folder + '/' + icon);
            images.push_back({{"filename", icon}, {"idiom", "mac"}, {"scale", QString::number(scale) + 'x'}, {"size", size + 'x' + size}});
        }
    Files::write(folder + "/Contents.json", JsonText::pretty({{"images", images}, {"info", {{"author", "xcode"}, {"version", 1}}}}));
}
