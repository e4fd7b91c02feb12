/*
 * Paints a rounded rectangle in layers: the shadow, the fill, the inner line and the outer line,
 * leaving out those without a valid colour. outline() gives the path for a layer and brush() a
 * gradient over the whole rectangle. reach() and end() tell Drawing how much room the shadow takes
 * and how wide the ends are, so they have to follow any change to the shape or the shadow.
 */
#include "Themes/Plate.h"

#include <QPainter>

// One colour does for a fill or an edge too.
static const bool isConverted = QMetaType::registerConverter<QColor, Ramp>([](const QColor &colour) { return Ramp{colour, colour}; });

// Corners bend in gradually, and so begin further out than a quarter circle of the same radius would.
static constexpr qreal smoothness = 1.45;

static QPainterPath rounded(const QRectF &rectangle, const std::array<qreal, 4> &radii)
{
    // From the top left corner on, clockwise: the corner, and the directions to and from it.
    const std::array<QPointF, 4> corners{rectangle.topLeft(), rectangle.topRight(), rectangle.bottomRight(), rectangle.bottomLeft()};
    const std::array<QPointF, 4> along{QPointF(1, 0), QPointF(0, 1), QPointF(-1, 0), QPointF(0, -1)};
    const qreal most = std::min(rectangle.width(), rectangle.height()) / 2;
    QPainterPath path;
    for (int at = 0; at < 4; ++at) {
        // No corner takes more than half the shorter side, so neighbours don't overlap. In a plate
        // of 100 by 20, a radius of 15 becomes 10, and its reach of 14.5 is cut to 10.
        const qreal radius = std::clamp(radii[at], 0.0, most), reach = std::min(radius * smoothness, most);
        // So the middle of the corner lies where the quarter circle's would.
        const qreal handle = reach - (4 * reach - 8 * (1 - M_SQRT1_2) * radius) / 3;
        // For the top left corner, along[3] points up the left side, so its negative leads down,
        // away from the corner.
        const QPointF before = -along[(at + 3) % 4], after = along[at];
        const QPointF from = corners[at] + before * reach;
        at == 0 ? path.moveTo(from) : path.lineTo(from);
        path.cubicTo(corners[at] + before * handle, corners[at] + after * handle, corners[at] + after * reach);
    }
    path.closeSubpath();
    return path;
}

QPainterPath Plate::outline(const QRectF &rectangle, qreal inset) const
{
    // The radius shrinks with the inset, down to 0. One flat edge is enough to make a corner
    // square.
    const auto corner = [&](Qt::Edges edges) { return flatEdges() & edges ? 0 : std::max(radius() - inset, 0.0); };
    return rounded(rectangle.adjusted(inset, inset, -inset, -inset),
        {corner(Qt::TopEdge | Qt::LeftEdge), corner(Qt::TopEdge | Qt::RightEdge), corner(Qt::BottomEdge | Qt::RightEdge),
            corner(Qt::BottomEdge | Qt::LeftEdge)});
}

QBrush Plate::brush(const Ramp &ramp, const QRectF &rectangle) const
{
    const auto lit = [&](const QColor &colour) {
        const auto raised = [&](float part) { return std::min(part + float(brightness()), 1.0f); };
        return QColor::fromRgbF(raised(colour.redF()), raised(colour.greenF()), raised(colour.blueF()), colour.alphaF());
    };
    QLinearGradient gradient(rectangle.topLeft(),
        isDiagonal()     ? rectangle.bottomRight()
            : isAcross() ? rectangle.topRight()
                         : rectangle.bottomLeft());
    gradient.setColorAt(0, lit(ramp.top));
    // With an end below 1, the rest of the way keeps the bottom colour.
    gradient.setColorAt(ramp.end, lit(ramp.bottom));
    return gradient;
}

void Plate::draw(QPainter &painter, const QSizeF &size) const
{
    const QRectF rectangle({}, size);
    const QPainterPath shape = outline(rectangle, 0);
    drawShadow(painter, shape);
    if (fill().top.isValid())
        painter.fillPath(shape, brush(fill(), rectangle));
    // A pen covers half its width on each side of the path: an inset of 1.5 fills the strip from 1
    // to 2, and 0.5 the one from 0 to 1.
    if (innerLine().top.isValid())
        painter.strokePath(outline(rectangle, 1.5), QPen(brush(innerLine(), rectangle), 1));
    if (line().top.isValid())
        painter.strokePath(outline(rectangle, 0.5), QPen(brush(line(), rectangle), 1));
}

// Three averages over neighbours in a row come close to a Gaussian blur.
static void blur(QImage &image, int width)
{
    const int half = width / 2;
    std::vector<uchar> line(std::max(image.width(), image.height()));
    const auto pass = [&](uchar *first, int count, qsizetype step) {
        for (int round = 0; round < 3; ++round) {
            int sum = 0;
            // A copy, as the results overwrite pixels that the sum still has to lose.
            for (int at = 0; at < count; ++at)
                line[at] = first[at * step];
            // The sum gains the pixel that enters the window and loses the one that leaves, so a
            // wide blur costs no more per pixel. Starting at -half fills the window before the
            // first result; pixels beyond the ends count as 0.
            for (int at = -half; at < count; ++at) {
                if (at + half < count)
                    sum += line[at + half];
                if (at - half > 0)
                    sum -= line[at - half - 1];
                if (at >= 0)
                    first[at * step] = sum / (2 * half + 1);
            }
        }
    };
    for (int row = 0; row < image.height(); ++row)
        pass(image.scanLine(row), image.width(), 1);
    // Rows may be padded, so the next pixel down is bytesPerLine() away, not the width.
    for (int column = 0; column < image.width(); ++column)
        pass(image.bits() + column, image.height(), image.bytesPerLine());
}

// The shadow lies around the shape, never under it: some fills let through what is behind them.
void Plate::drawShadow(QPainter &painter, const QPainterPath &shape) const
{
    if (shadow().alpha() == 0 || !shadow().isValid())
        return;
    // The mask has the size and transform of the picture, so their pixels match one to one.
    const QTransform toPixels = painter.transform();
    QImage image(painter.device()->width(), painter.device()->height(), QImage::Format_Alpha8);
    image.fill(0);
    QPainter cast(&image);
    cast.setRenderHint(QPainter::Antialiasing);
    cast.setTransform(toPixels);
    cast.translate(shadowX(), shadowY());
    cast.fillPath(shape, Qt::black);
    cast.end();
    // The blur works in device pixels: a radius of 10 at scale 2 gives 19, and so averages over 19
    // pixels.
    blur(image, std::lround(shadowRadius() * toPixels.m11() * 0.94));

    QImage tinted(image.size(), QImage::Format_ARGB32_Premultiplied);
    tinted.fill(shadow());
    QPainter tint(&tinted);
    // First the colour is kept only as far as the mask covers it, then the shape itself is cut
    // out.
    tint.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    tint.drawImage(0, 0, image);
    tint.setRenderHint(QPainter::Antialiasing);
    tint.setCompositionMode(QPainter::CompositionMode_DestinationOut);
    tint.setTransform(toPixels);
    tint.fillPath(shape, Qt::black);
    tint.end();
    painter.save();
    // The tinted image is in device pixels already; scale and shift must not apply twice.
    painter.resetTransform();
    painter.drawImage(0, 0, tinted);
    painter.restore();
}

QMarginsF Plate::reach() const
{
    if (!shadow().isValid())
        return {};
    const qreal blurred = std::ceil(shadowRadius() * 1.5);
    // An offset moves room from one side to the other: a radius of 10 with shadowY 4 needs 11
    // above and 19 below.
    const auto beyond = [&](qreal offset) { return std::max(std::ceil(blurred + offset), 0.0); };
    return {beyond(-shadowX()), beyond(-shadowY()), beyond(shadowX()), beyond(shadowY())};
}

std::optional<qreal> Plate::end() const
{
    // Such a fill changes from column to column, so none can be stretched.
    if (isDiagonal() || isAcross())
        return {};
    // Bend and shadow must lie within the end, or the stretched column would smear them. A radius
    // of 10 without a shadow gives 15 + 1 = 16.
    return std::ceil(radius() * smoothness + (shadow().isValid() ? shadowRadius() * 1.5 + std::abs(shadowX()) : 0)) + 1;
}
