import QtQuick
import Pellar.Themes

// Sends a message, or stops the turn that runs.
CircleButton {
    id: button

    required property string symbol
    property bool isGrey // it isn't ready

    readonly property real glow: isUnderPointer && enabled ? 0.08 : 0

    contentItem: Item {
        Symbol {
            anchors.centerIn: parent
            name: button.symbol
            size: 14
            weight: Font.DemiBold
            color: Theme.inkOnChosen
            opacity: button.isGrey ? 0.85 : 1
            Behavior on opacity { Fade { response: Motion.small } }
        }
    }
    background: Item {
        Plate {
            anchors.fill: parent
            radius: 16
            fill: Theme.chosen
            brightness: button.glow
            opacity: button.isGrey ? 0.78 : button.enabled ? 1 : 0.4
            Behavior on opacity { Fade { response: Motion.small } }
        }
        Plate { anchors.fill: parent; radius: 16; line: Theme.ramp(Qt.rgba(1, 1, 1, 0.4), Qt.rgba(1, 1, 1, 0.05)) }
    }
}
