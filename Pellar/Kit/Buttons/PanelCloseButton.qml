import QtQuick
import Pellar.Kit
import Pellar.Themes

// The round button in the corner of a panel. The Escape key presses it too.
Press {
    id: button

    property color ink: Theme.primary(1)
    property real strength: 0.55 // of the cross, when the pointer is elsewhere

    help: "Close"
    corner: 12
    contentItem: Item {
        implicitWidth: 24
        implicitHeight: 24
        Symbol {
            anchors.centerIn: parent
            name: "xmark"
            size: 11
            weight: Font.DemiBold
            color: Qt.alpha(button.ink, button.isUnderPointer ? Math.max(button.strength, 0.85) : button.strength)
            Behavior on color { Fade { response: Motion.small } }
        }
    }
    background: Rectangle {
        radius: 12
        color: Qt.alpha(button.ink, button.isUnderPointer ? 0.16 : 0.08)
        Behavior on color { Fade { response: Motion.small } }
    }

    KeyAnswer { key: Qt.Key_Escape; onPressed: button.clicked() }
}
