import QtQuick
import Pellar.Kit
import Pellar.Themes

// A small button in a strip of tabs or at the top of a chat.
Press {
    id: button

    required property string symbol
    property real size: 13
    property bool hasGround // shows a plate under the pointer
    property bool isLit // what it switches is on

    corner: 7
    contentItem: Item {
        implicitWidth: 26
        implicitHeight: 26
        Symbol {
            anchors.centerIn: parent
            name: button.symbol
            size: button.size
            weight: button.hasGround ? Font.DemiBold : Font.Normal
            color: Theme.primary(button.isUnderPointer ? 0.9 : button.isLit ? 0.8 : 0.55)
            Behavior on color { Fade { response: Motion.small } }
        }
    }
    background: Rectangle {
        radius: 7
        color: Theme.primary(button.hasGround && button.isUnderPointer ? 0.1 : 0)
        Behavior on color { Fade { response: Motion.small } }
    }
}
