/*
 * Traces the level lines of a fixed height function over a grid of square cells. Each cell takes
 * the heights at its corners, finds the levels between the lowest and the highest, and adds a
 * short segment for each to the fine or the bold path.
 */
#include "Themes/Contours.h"

#include <array>
#include <cmath>

static constexpr qreal step = 10, level = 0.24;

static qreal height(qreal x, qreal y)
{
    return std::sin(x / 170 + 1.3) * std::cos(y / 140 - 0.4) + 0.6 * std::sin((x + y) / 230 + 2.1) +
        0.5 * std::cos((x - 1.6 * y) / 310 + 0.7);
}

// Where the lines of one level cross the edges of a cell, joined in pairs.
static void cross(const std::array<QPointF, 4> &corners, const std::array<qreal, 4> &heights, qreal at, QPainterPath &path)
{
    QPolygonF crossings;
    for (int edge = 0; edge < 4; ++edge) {
        const int next = (edge + 1) % 4;
        // Going round the cell, the side of the level changes an even number of times, so
        // crossings pair up. Equal heights don't get here, which keeps the divisor from being 0.
        if ((heights[edge] < at) != (heights[next] < at))
            crossings.append(corners[edge] + (corners[next] - corners[edge]) * ((at - heights[edge]) / (heights[next] - heights[edge])));
    }
    for (int first = 0; first + 1 < crossings.size(); first += 2) {
        path.moveTo(crossings[first]);
        path.lineTo(crossings[first + 1]);
    }
}

Contours::Lines Contours::lines(const QSizeF &size)
{
    Lines lines;
    for (qreal y = 0; y < size.height(); y += step) {
        for (qreal x = 0; x < size.width(); x += step) {
            const std::array<QPointF, 4> corners{QPointF(x, y), QPointF(x + step, y), QPointF(x + step, y + step), QPointF(x, y + step)};
            std::array<qreal, 4> heights;
            std::transform(corners.begin(), corners.end(), heights.begin(), [](const QPointF &at) { return height(at.x(), at.y()); });
            const auto [low, high] = std::minmax_element(heights.begin(), heights.end());
            // Heights from 0.30 to 0.80 start at ceil(1.25) = 2 and give the levels 0.48 and 0.72.
            for (int at = std::ceil(*low / level); at * level < *high; ++at)
                cross(corners, heights, at * level, at % 5 == 0 ? lines.bold : lines.fine);
        }
    }
    return lines;
}
