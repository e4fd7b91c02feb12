import QtQuick
import Pellar.Themes

// The surface of sidebars, pages and panels that stand in a window. What is put into it lies under its edge.
Item {
    id: surface

    property real radius: 12
    default property alias content: content.data

    Plate {
        anchors.fill: parent
        radius: surface.radius
        fill: Theme.glass
        shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.08 : 0.3)
        shadowRadius: 7
        shadowY: 3
    }
    MouseArea { anchors.fill: parent; acceptedButtons: Qt.RightButton } // the menu of the window's ground isn't meant
    Item { id: content; anchors.fill: parent }
    Plate {
        anchors.fill: parent
        radius: surface.radius
        innerLine: Theme.bevelLine
        line: Theme.rimLine
    }
}
