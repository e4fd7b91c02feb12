import QtQuick
import Pellar.Themes

// Gives the box where a message is written all the room, and takes it back.
CircleButton {
    id: button

    help: isChosen ? "Make the box small again" : "Make the box large, to type more"
    contentItem: Item {
        Symbol {
            anchors.centerIn: parent
            name: "chevron.up.chevron.down"
            size: 12
            weight: Font.DemiBold
            color: Theme.primary(button.isChosen || button.isUnderPointer ? 0.85 : 0.75)
            Behavior on color { Fade { response: Motion.small } }
        }
    }
    background: Item {
        Plate {
            anchors.fill: parent
            radius: 16
            fill: Theme.glass
            shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.07 : 0.28)
            shadowRadius: 3
            shadowY: 1.5
        }
        Plate {
            readonly property real tint: button.isChosen ? Theme.isLight ? 0.22 : 0.42 : Theme.isLight ? 0.1 : 0.12
            property color start: Qt.alpha(Theme.accent, tint)
            property color end: Qt.alpha(Theme.accent, button.isChosen ? tint : tint / 4)
            Behavior on start { Fade { response: Motion.small } }
            Behavior on end { Fade { response: Motion.small } }

            anchors.fill: parent
            radius: 16
            isDiagonal: true
            fill: Theme.ramp(start, end)
            innerLine: Theme.bevelLine
            line: Theme.rimLine
        }
        Rectangle {
            anchors.fill: parent
            radius: 16
            color: "transparent"
            border.color: button.isChosen ? Qt.alpha(Theme.accent, 0.55) : Theme.primary(button.isUnderPointer ? 0.22 : 0)
            Behavior on border.color { Fade { response: Motion.small } }
        }
    }
}
