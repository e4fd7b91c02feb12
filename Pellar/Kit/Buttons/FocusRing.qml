import QtQuick
import Pellar.Themes

// Shows where the keyboard is: around its parent, or within it where a row reaches the edges of its list.
Item {
    id: ring

    property real radius
    property color color: Theme.accent
    readonly property int room: {
        let list = parent
        while (list && !list.clip)
            list = list.parent
        const start = list ? mapToItem(list, 0, 0).x : 2
        return start < 2 || start + width > list?.width - 2 ? 0 : 2
    }

    Rectangle {
        anchors { fill: parent; margins: -ring.room }
        radius: ring.radius + ring.room
        color: "transparent"
        border { width: 2; color: Qt.alpha(ring.color, 0.8) }
    }
}
