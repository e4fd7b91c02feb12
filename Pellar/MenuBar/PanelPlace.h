#pragma once

#include <QPainterPath>
#include <QRect>
#include <optional>

// Where the panel stands on a screen, and where it points to.
struct PanelPlace {
    static constexpr QSize size{360, 511}; // with the point

    QPoint corner{}; // its upper left one
    std::optional<double> offset{}; // of the point from the middle to the right; absent: there is none
    bool isAbove = false; // the status item: the point looks down

    // At the status item. `room` is what the desktop's bars leave of its screen.
    static PanelPlace at(const QRect &item, const QRect &screen, const QRect &room);
    // In the upper right corner.
    static PanelPlace in(const QRect &room);

    QPainterPath outline() const;
    bool operator==(const PanelPlace &) const = default;
};
