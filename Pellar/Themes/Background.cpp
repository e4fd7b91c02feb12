#include "Themes/Background.h"

#include "Themes/Contours.h"
#include "Themes/Textures.h"

#include <QPainter>
#include <QQuickWindow>
#include <QSGImageNode>

struct Tint {
    QColor colour;
    bool isNamed;
};

static Tint tintOf(const Theme &theme, const Backdrop &backdrop)
{
    const std::optional<BackdropTint> tint = BackdropTint::named(backdrop.tint);
    return {(tint ? tint->shade : theme.wave).colour(), tint.has_value()};
}

static QColor faded(QColor colour, qreal opacity)
{
    colour.setAlphaF(opacity);
    return colour;
}

// Nine colours on a grid of three by three points whose middle one lies a little high, blended smoothly.
static QImage mesh(const QList<QColor> &colours, const QSize &size)
{
    // Worked out at every eighth pixel; between them the change is even.
    constexpr int cell = 8;
    using Colour = std::array<float, 3>;
    const int columns = size.width() / cell + 2, rows = size.height() / cell + 2;
    std::vector<Colour> points(columns * rows);
    const auto ease = [](float part) { return part * part * (3 - 2 * part); };
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            const float x = std::min(float(column * cell) / size.width(), 1.0f), y = std::min(float(row * cell) / size.height(), 1.0f);
            const float middle = 0.5f - 0.08f * ease(1 - std::abs(2 * x - 1));
            const int left = x < 0.5f ? 0 : 1, top = y < middle ? 0 : 1;
            const float across = ease(2 * x - left), down = ease(top ? (y - middle) / (1 - middle) : y / middle);
            for (int part = 0; part < 3; ++part) {
                const auto at = [&](int c, int r) {
                    const QColor &colour = colours[(top + r) * 3 + left + c];
                    return 255 * (part == 0 ? colour.redF() : part == 1 ? colour.greenF() : colour.blueF());
                };
                points[row * columns + column][part] =
                    std::lerp(std::lerp(at(0, 0), at(1, 0), across), std::lerp(at(0, 1), at(1, 1), across), down);
            }
        }
    }

    // A little chance decides between two neighbouring shades, or dark themes would show steps.
    const QImage &grain = Textures::grain();
    QImage image(size, QImage::Format_RGB32);
    for (int y = 0; y < size.height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        const uchar *chance = grain.constScanLine(y % grain.height());
        const float down = float(y % cell) / cell;
        for (int x = 0; x < size.width(); ++x) {
            const Colour *corner = &points[y / cell * columns + x / cell];
            const float across = float(x % cell) / cell, doubt = chance[x % grain.width()] / 255.0f;
            const auto part = [&](int at) {
                const float upper = corner[0][at] + (corner[1][at] - corner[0][at]) * across;
                const float lower = corner[columns][at] + (corner[columns + 1][at] - corner[columns][at]) * across;
                return std::min(int(upper + (lower - upper) * down + doubt), 255);
            };
            line[x] = qRgb(part(0), part(1), part(2));
        }
    }
    return image;
}

// The colour where the pattern is bright, nothing where it is dark.
static QImage tinted(const QImage &pattern, const QColor &colour, qreal brightness, qreal contrast)
{
    QImage image(pattern.size(), QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < pattern.height(); ++y) {
        const uchar *grey = pattern.constScanLine(y);
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < pattern.width(); ++x) {
            const qreal light = std::clamp((grey[x] / 255.0 + brightness - 0.5) * contrast + 0.5, 0.0, 1.0);
            line[x] = qPremultiply(qRgba(colour.red(), colour.green(), colour.blue(), std::lround(255 * light)));
        }
    }
    return image;
}

struct Weave {
    const QImage &pattern;
    qreal brightness, contrast, light, darkSoft, darkTinted;
};

static void drawWeave(QPainter &painter, const QRectF &all, const Theme &theme, const Tint &tint, qreal factor, const Weave &weave)
{
    const auto lay = [&](const QImage &tile, qreal opacity) {
        painter.setOpacity(std::min(opacity * factor, 1.0));
        painter.fillRect(all, QBrush(tile));
    };
    if (!theme.isLight) {
        painter.setCompositionMode(QPainter::CompositionMode_SoftLight);
        lay(weave.pattern.convertToFormat(QImage::Format_RGB32), weave.darkSoft);
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    }
    if (theme.isLight || tint.isNamed)
        lay(tinted(weave.pattern, tint.colour, weave.brightness, weave.contrast), theme.isLight ? weave.light : weave.darkTinted);
    painter.setOpacity(1);
}

static void drawWashes(QPainter &painter, const QRectF &all, const Theme &theme, const Tint &tint, qreal factor)
{
    const QColor second = tint.isNamed ? tint.colour : theme.accent;
    const qreal side = std::max(all.width(), all.height()), most = theme.isLight ? 0.62 : 0.34;
    const auto bloom = [&](const QColor &colour, const QPointF &centre, qreal radius, qreal strength) {
        const qreal opacity = std::min(strength * factor, 1.0);
        QRadialGradient wash(centre.x() * all.width(), centre.y() * all.height(), radius);
        wash.setColorAt(0, faded(colour, opacity));
        wash.setColorAt(0.5, faded(colour, opacity * 0.42));
        wash.setColorAt(1, faded(colour, 0));
        painter.fillRect(all, wash);
    };
    bloom(tint.colour, {0.03, 0.08}, side * 0.55, most);
    bloom(second, {0.99, 0.28}, side * 0.42, most * 0.38);
    bloom(tint.colour, {0.3, 1.05}, side * 0.5, most * 0.8);
    bloom(second, {0.88, 0.98}, side * 0.36, most * 0.32);
}

static void drawContours(QPainter &painter, const QRectF &all, const Theme &theme, const Tint &tint, qreal factor)
{
    const qreal opacity = std::min((theme.isLight ? 0.5 : 0.26) * factor, 1.0);
    const Contours::Lines lines = Contours::lines(all.size());
    painter.setRenderHint(QPainter::Antialiasing);
    painter.strokePath(lines.fine, QPen(faded(tint.colour, opacity * 0.6), 1));
    painter.strokePath(lines.bold, QPen(faded(tint.colour, opacity), 1));
}

static void drawTexture(QPainter &painter, const QRectF &all, const Theme &theme, const Backdrop &backdrop)
{
    const qreal factor = 2 * std::clamp(backdrop.strength, 0.0, 1.0);
    const Tint tint = tintOf(theme, backdrop);
    switch (backdrop.texture) {
    case BackdropTexture::None:
        return;
    case BackdropTexture::Mist:
        return drawWeave(painter, all, theme, tint, factor, {Textures::cloud(), -0.13, 2.6, 0.45, 0.24, 0.16});
    case BackdropTexture::Paper:
        return drawWeave(painter, all, theme, tint, factor, {Textures::paper(), -0.04, 1.7, 0.34, 0.34, 0.12});
    case BackdropTexture::Washes:
        return drawWashes(painter, all, theme, tint, factor);
    case BackdropTexture::Contours:
        return drawContours(painter, all, theme, tint, factor);
    }
}

static QImage ground(const Theme &theme, bool isBehindChat, const QSizeF &size)
{
    return mesh(isBehindChat && theme.hasEvenChat ? theme.evenShades() : theme.shades(), size.toSize().expandedTo({1, 1}));
}

QImage Background::paint(const Theme &theme, const Backdrop &backdrop, bool isBehindChat, const QSizeF &size, qreal scale)
{
    QImage image = ground(theme, isBehindChat, size * scale);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.scale(scale, scale);
    if (!isBehindChat || backdrop.isBehindChats)
        drawTexture(painter, QRectF({}, size), theme, backdrop);
    painter.resetTransform();
    painter.setCompositionMode(QPainter::CompositionMode_SoftLight);
    painter.setOpacity(theme.isLight ? 0.1 : 0.07);
    painter.fillRect(image.rect(), QBrush(Textures::grain().convertToFormat(QImage::Format_RGB32)));
    return image;
}

Background::Background(QQuickItem *parent) : QQuickItem(parent)
{
    setFlag(ItemHasContents);
    rest_.setSingleShot(true);
    connect(&rest_, &QTimer::timeout, this, &Background::begin);
}

void Background::geometryChange(const QRectF &now, const QRectF &before)
{
    QQuickItem::geometryChange(now, before);
    if (now.size() == before.size())
        return;
    rest_.start(150);
    update();
}

void Background::itemChange(ItemChange change, const ItemChangeData &data)
{
    if (change == ItemDevicePixelRatioHasChanged || change == ItemSceneChange)
        redraw();
    QQuickItem::itemChange(change, data);
}

void Background::begin()
{
    if (!window() || size().isEmpty() || picture_.isNull())
        return;
    painting_ = Errand([theme = theme_, backdrop = backdrop_, isBehindChat = isBehindChat_, size = size(),
                           scale = window()->effectiveDevicePixelRatio()] { return paint(theme, backdrop, isBehindChat, size, scale); },
        [this](std::future<QImage> picture) { show(picture.get()); });
}

void Background::show(const QImage &picture)
{
    picture_ = picture;
    isNew_ = true;
    update();
    emit pictureChanged();
}

struct BackgroundNode : QSGNode {
    std::unique_ptr<QSGTexture> texture;
    QSGImageNode *image;
};

QSGNode *Background::updatePaintNode(QSGNode *old, UpdatePaintNodeData *)
{
    auto *node = static_cast<BackgroundNode *>(old);
    if (size().isEmpty()) {
        delete node;
        return nullptr;
    }
    if (!node) {
        node = new BackgroundNode;
        node->appendChildNode(node->image = window()->createImageNode());
        node->image->setFiltering(QSGTexture::Linear);
        // The first picture is there at once: a small and plain one, until the real one comes.
        if (picture_.isNull()) {
            picture_ = ground(theme_, isBehindChat_, size() / 8);
            QMetaObject::invokeMethod(this, &Background::begin, Qt::QueuedConnection);
        }
        isNew_ = true;
    }
    if (isNew_) {
        node->texture.reset(window()->createTextureFromImage(picture_));
        node->image->setTexture(node->texture.get());
        isNew_ = false;
    }
    node->image->setRect(boundingRect());
    return node;
}
