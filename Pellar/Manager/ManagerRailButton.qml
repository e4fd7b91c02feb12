import QtQuick
import Pellar.Kit
import Pellar.Themes

// A section in the rail. The chosen one has no ground of its own.
Press {
    id: button

    required property string symbol

    corner: 10
    contentItem: Item {
        implicitWidth: 44
        implicitHeight: 44
        Symbol {
            anchors.centerIn: parent
            name: button.symbol
            size: 16
            weight: Font.Medium
            color: Qt.alpha(Theme.ink, button.isChosen ? 0.95 : button.isUnderPointer ? 0.8 : 0.55)
            Behavior on color { Fade { response: Motion.small } }
        }
    }
    background: Box {
        radius: 10
        fill: Theme.primary(button.isChosen ? 0 : button.isUnderPointer ? 0.09 : 0.04)
        line: Theme.primary(button.isChosen ? 0 : 0.14)
    }
}
