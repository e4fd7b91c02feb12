/*
 * Turns what a subclass paints with QPainter into textures of the scene graph, and paints again
 * only when the picture is stale. Changes mark it so and ask for an update; updatePaintNode() then
 * paints, uploads and lays out the pieces. An item with an end() is painted just wide enough for
 * two ends and one column between them, so a change of width alone can often do with moving the
 * pieces.
 */
#include "Themes/Drawing.h"

#include <QPainter>
#include <QQuickWindow>
#include <QSGImageNode>

// The picture and the nodes that show it: one, or the left end, the stretched middle and the right end.
struct PictureNode : QSGNode {
    // Owned here; the pieces only point to it, and are deleted with this node as its children.
    std::unique_ptr<QSGTexture> texture;
    QList<QSGImageNode *> pieces;

    // All at once: without a graphics card, Qt draws a piece that comes later in the corner of the window.
    void fill(QQuickWindow *window, int count)
    {
        for (int at = 0; at < count; ++at) {
            QSGImageNode *piece = window->createImageNode();
            piece->setFiltering(QSGTexture::Linear);
            piece->setTexture(texture.get()); // Qt looks at it as soon as the piece is there
            appendChildNode(piece);
            pieces.append(piece);
        }
    }
};

Drawing::Drawing(QQuickItem *parent) : QQuickItem(parent)
{
    setFlag(ItemHasContents);
}

void Drawing::redraw()
{
    isStale_ = true;
    update();
}

void Drawing::geometryChange(const QRectF &now, const QRectF &before)
{
    QQuickItem::geometryChange(now, before);
    if (now.size() == before.size())
        return;
    // With an end of 20 the picture is 41 wide: from 100 to 140 only the middle stretches, but
    // from 100 to 30 it must be painted anew.
    const qreal ends = end().value_or(0) * 2 + 1;
    if (!end() || now.height() != before.height() || std::min(now.width(), before.width()) < ends)
        isStale_ = true;
    update();
}

void Drawing::itemChange(ItemChange change, const ItemChangeData &data)
{
    // A texture belongs to one window and is painted for one pixel ratio.
    if (change == ItemDevicePixelRatioHasChanged || change == ItemSceneChange)
        redraw();
    QQuickItem::itemChange(change, data);
}

QImage Drawing::picture(const QSizeF &size, qreal scale) const
{
    const QMarginsF reach = this->reach();
    QImage image((QRectF({}, size).marginsAdded(reach).size() * scale).toSize().expandedTo({1, 1}), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(scale, scale);
    // Shifts the origin by the reach, so that what draw() puts at negative coordinates still lands
    // in the image.
    painter.translate(reach.left(), reach.top());
    draw(painter, size);
    painter.end();
    return image;
}

QSGNode *Drawing::updatePaintNode(QSGNode *old, UpdatePaintNodeData *)
{
    auto *node = static_cast<PictureNode *>(old);
    if (width() <= 0 || height() <= 0) {
        delete node;
        // The texture went with the node, so the next one needs a new picture.
        isStale_ = true;
        return nullptr;
    }
    const bool isStretched = end() && width() > *end() * 2 + 1;
    const int count = isStretched ? 3 : 1;
    if (!node || node->pieces.size() != count) {
        delete node;
        node = new PictureNode;
        // A new node has no texture yet, and fill() below needs one.
        isStale_ = true;
    }

    const qreal scale = window()->effectiveDevicePixelRatio();
    std::unique_ptr<QSGTexture> before; // pieces that still show it are compared with those that don't any more
    if (isStale_) {
        before = std::move(node->texture);
        node->texture.reset(window()->createTextureFromImage(picture({isStretched ? *end() * 2 + 1 : width(), height()}, scale),
            QQuickWindow::CreateTextureOptions(QQuickWindow::TextureHasAlphaChannel) | QQuickWindow::TextureCanUseAtlas));
        isStale_ = false;
    }

    if (node->pieces.isEmpty())
        node->fill(window(), count);
    const QMarginsF reach = this->reach();
    const QSizeF pixels = node->texture->textureSize();
    // The range from and to is in pixels of the texture, left and right are in logical pixels of
    // the item.
    const auto show = [&](int piece, qreal from, qreal to, qreal left, qreal right) {
        node->pieces[piece]->setTexture(node->texture.get());
        node->pieces[piece]->setSourceRect(QRectF(from, 0, to - from, pixels.height()));
        node->pieces[piece]->setRect(QRectF(left, -reach.top(), right - left, pixels.height() / scale));
    };
    const qreal left = -reach.left();
    if (!isStretched) {
        show(0, 0, pixels.width(), left, left + pixels.width() / scale);
        return node;
    }
    // The right edge is rounded to a whole device pixel, and the end piece keeps its painted size.
    // A texture 83 pixels wide splits into 0 to 41, 41 to 42 and 42 to 83.
    const qreal middle = std::floor(pixels.width() / 2), right = std::round((width() + reach.right()) * scale) / scale;
    const qreal leftEnd = left + middle / scale, rightEnd = right - (pixels.width() - middle - 1) / scale;
    show(0, 0, middle, left, leftEnd);
    show(1, middle, middle + 1, leftEnd, rightEnd);
    show(2, middle + 1, pixels.width(), rightEnd, right);
    return node;
}
