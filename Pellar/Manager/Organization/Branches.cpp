/*
 * Strokes one row's part of the tree's lines as a single path; rows stacked without gaps make them
 * look continuous.
 */
#include "Manager/Organization/Branches.h"

#include <QPainter>
#include <QPainterPath>

void Branches::draw(QPainter &painter, const QSizeF &size) const
{
    // The row's own line runs 9 into its level: with a step of 28 and two entries in `carriesOn`,
    // x is 65.
    const qreal middle = size.height() / 2, x = step() * carriesOn().size() + 9;
    QPainterPath path;
    for (int level = 0; level < carriesOn().size(); ++level)
        if (carriesOn()[level]) {
            path.moveTo(step() * level + 9, 0);
            path.lineTo(step() * level + 9, size.height());
        }
    path.moveTo(x, 0);
    path.lineTo(x, middle - 5);
    path.quadTo(x, middle, x + 5, middle);
    path.lineTo(size.width() - 8, middle);
    if (!isLast()) {
        path.moveTo(x, middle - 5);
        path.lineTo(x, size.height());
    }
    painter.strokePath(path, QPen(line(), 1));
}
