/*
 * Works out the panel's corner and point from rectangles, then the outline that goes with them.
 */
#include "MenuBar/PanelPlace.h"

#include "Kit/Popups/PointedPanel.h"

static constexpr int margin = 8, gap = 1; // to the sides of the room, and to the item

static int between(int least, int wanted, int most)
{
    return std::min(std::max(wanted, least), most); // also when there is no room for it
}

PanelPlace PanelPlace::at(const QRect &item, const QRect &screen, const QRect &room)
{
    const int right = room.x() + room.width(), bottom = room.y() + room.height();
    const double middle = item.x() + item.width() / 2.0;
    // An item at 1800, 24 wide, in a room from 0 to 1920 has its middle at 1812; the panel would
    // begin at 1632 but is held at 1552, so its point stands 1812 - 1732 = 80 right of the panel's
    // middle.
    const int x = between(room.x() + margin, std::lround(middle - size.width() / 2.0), right - size.width() - margin);
    if (item.x() + item.width() <= room.x() || item.x() >= right) { // on a bar at the side
        const int y = item.center().y() - size.height() / 2;
        return {.corner = {x, between(room.y(), y, bottom - size.height())}};
    }
    const bool isAbove = item.center().y() > screen.center().y();
    const int y = isAbove ? std::min(item.y(), bottom) - gap - size.height() : std::max(item.y() + item.height(), room.y()) + gap;
    return {.corner = {x, y}, .offset = middle - (x + size.width() / 2.0), .isAbove = isAbove};
}

PanelPlace PanelPlace::in(const QRect &room)
{
    return {.corner = {room.x() + room.width() - size.width() - margin, room.y()}};
}

QPainterPath PanelPlace::outline() const
{
    const QRectF all({}, size);
    PointedPanelShape shape;
    shape.set_radius(12);
    shape.set_pointerOffset(offset.value_or(0));
    QPainterPath path = shape.path(all);
    // Without a point the strip for it stays empty at the top, so the panel keeps its size.
    if (!offset) {
        path.clear();
        path.addRoundedRect(all.adjusted(0, PointedPanelShape::pointerHeight, 0, 0), shape.radius(), shape.radius());
    }
    // Mirrored top to bottom, y becoming height - y.
    return isAbove ? QTransform(1, 0, 0, -1, 0, all.height()).map(path) : path;
}
