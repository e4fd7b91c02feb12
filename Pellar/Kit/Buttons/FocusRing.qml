import QtQuick
import Pellar.Themes

// Shows where the keyboard is: around its parent, a little apart to be seen beside the accent, or within it where there is no room, as in a row
// that reaches the edges of its list.
Item {
    id: ring

    property real radius
    property color color: Theme.accent
    readonly property int room: {
        let list = parent
        while (list && !list.clip)
            list = list.parent
        if (!list)
            return 3
        const place = mapToItem(list, 0, 0)
        const isCut = (start, length, room) => start < 3 || start + length > room - 3
        return isCut(place.x, width, list.width) || !(list instanceof Flickable) && isCut(place.y, height, list.height) ? 0 : 3
    }

    Rectangle {
        anchors { fill: parent; margins: -ring.room }
        radius: ring.radius + ring.room
        color: "transparent"
        border { width: 2; color: Qt.alpha(ring.color, 0.8) }
    }
}
