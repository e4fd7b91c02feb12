import QtQuick
import Pellar.Kit
import Pellar.Themes

// A tile of the dock. It grows under the pointer, and says its name there and where the keyboard is.
Press {
    id: tile

    required property var item // of DockItems

    corner: 12
    text: item.name
    contentItem: Item {
        implicitWidth: 44
        implicitHeight: 44
        Plate {
            y: tile.down ? 3 : 0
            width: 44
            height: 44
            radius: 12
            transformOrigin: Item.Bottom
            scale: tile.isUnderPointer ? 1.12 : 1
            Behavior on scale { Spring { response: Motion.selection } }
            Behavior on y { Spring { response: Motion.small } }
            fill: Theme.ramp(tile.item.top, tile.item.bottom)
            isDiagonal: true
            line: Theme.ramp(Qt.rgba(1, 1, 1, Theme.isLight ? 0.2 : 0.35), Qt.rgba(1, 1, 1, 0.05))
            shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.14 : 0.3)
            shadowRadius: 6
            shadowY: 3
            Repeater { // its shadow, softened, without which white is lost on yellow
                model: [Qt.point(-1, 1), Qt.point(1, 1), Qt.point(0, 2), Qt.point(0, 0.5)]
                Symbol {
                    required property point modelData
                    anchors { centerIn: parent; horizontalCenterOffset: modelData.x; verticalCenterOffset: modelData.y }
                    name: tile.item.symbol
                    size: 19
                    weight: Font.Medium
                    color: Qt.rgba(0, 0, 0, 0.14)
                }
            }
            Symbol { anchors.centerIn: parent; name: tile.item.symbol; size: 19; weight: Font.Medium; color: "white" }
        }
        Rectangle {
            anchors.horizontalCenter: parent.horizontalCenter
            y: -26
            width: name.width + 16
            height: name.height + 8
            radius: height / 2
            color: Theme.isLight ? Qt.rgba(1, 1, 1, 0.94) : Qt.rgba(0.16, 0.16, 0.17, 0.94)
            border.color: Theme.primary(0.14)
            opacity: tile.isUnderPointer || tile.visualFocus ? 1 : 0
            visible: opacity > 0
            Behavior on opacity { Fade { response: Motion.selection } }
            Words { id: name; anchors.centerIn: parent; text: tile.item.name; font { pixelSize: 11; weight: Font.Medium } Accessible.ignored: true }
        }
    }
}
