import QtQuick
import Pellar.Themes

// A small button that is only a symbol, for rows and bars.
Press {
    id: button

    required property string symbol

    contentItem: Item {
        implicitWidth: 26
        implicitHeight: 24
        Symbol {
            anchors.centerIn: parent
            name: button.symbol
            size: 12
            weight: Font.Medium
            color: Theme.primary(button.enabled ? 0.75 : 0.25)
        }
    }
    background: Rectangle {
        radius: 6
        color: Theme.primary(button.isUnderPointer && button.enabled ? 0.14 : 0)
        Behavior on color { Fade { response: Motion.small } }
    }
}
