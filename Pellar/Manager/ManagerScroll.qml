import QtQuick
import Pellar.Kit
import Pellar.Manager
import Pellar.Shared

// What a page of lists and the chart have in common: it scrolls as a whole, and begins with chips. Another tab begins at its top.
Item {
    id: scroll

    required property ManagerPlace place
    default property alias parts: column.data

    // The second half of a double click may come where there is nothing any more.
    MouseArea { anchors.fill: parent; onClicked: scroll.place.hit(""); onDoubleClicked: scroll.place.openHit() }
    ScrollArea {
        id: area
        anchors.fill: parent
        Connections {
            target: scroll.place
            function onTabChanged() { area.contentY = 0 }
        }
        Column {
            id: column
            x: 18
            width: parent.width - 36
            topPadding: 18
            bottomPadding: 18
            spacing: 16
            ManagerChips { chips: scroll.place.chips }
        }
    }
}
