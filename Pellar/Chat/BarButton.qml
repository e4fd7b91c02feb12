import QtQuick
import Pellar.Kit
import Pellar.Themes

// A small button of a chat's toolbar.
Press {
    id: button

    required property string symbol
    property bool isOn

    corner: 7
    contentItem: Item {
        implicitWidth: 28
        implicitHeight: 26
        Symbol {
            anchors.centerIn: parent
            name: button.symbol
            size: 13
            weight: Font.Medium
            color: button.enabled ? Theme.secondary : Theme.tertiary
        }
    }
    background: Rectangle { radius: 7; color: Theme.primary(button.isOn ? 0.15 : button.isUnderPointer && button.enabled ? 0.09 : 0) }
}
