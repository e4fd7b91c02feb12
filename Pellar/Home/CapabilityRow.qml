import QtQuick
import Pellar.Home
import Pellar.Kit
import Pellar.Themes

// A ready start in the list.
Press {
    id: row

    required property var capability

    text: capability.title
    Accessible.name: capability.title + ": " + capability.summary

    contentItem: Item {
        implicitHeight: 62
        CapabilityPicture { id: art; x: 18; anchors.verticalCenter: parent.verticalCenter; width: 70; height: 46; radius: 7; capability: row.capability.id }
        Column {
            anchors { left: art.right; leftMargin: 14; right: chevron.left; rightMargin: 12; verticalCenter: parent.verticalCenter }
            spacing: 2
            Words { width: parent.width; text: row.text; font.weight: Font.DemiBold }
            Words { width: parent.width; text: row.capability.summary; font.pixelSize: 11; color: Theme.secondary }
        }
        Symbol {
            id: chevron
            anchors { right: parent.right; rightMargin: 18; verticalCenter: parent.verticalCenter }
            name: "chevron.right"
            size: 10
            weight: Font.DemiBold
            color: Theme.tertiary
        }
        Rectangle { x: 102; anchors.bottom: parent.bottom; width: parent.width - x; height: 1; color: Theme.primary(0.14) }
    }
    background: Rectangle {
        color: Theme.primary(row.isUnderPointer ? 0.06 : 0)
        Behavior on color { Fade { response: Motion.small } }
    }
}
