import QtQuick
import Pellar.Themes

CircleButton {
    id: button

    required property string symbol

    contentItem: Item {
        Symbol { anchors.centerIn: parent; name: button.symbol; size: 15; weight: Font.Medium; color: Theme.primary(0.8) }
    }
    background: Rectangle { radius: 16; color: Theme.primary(button.isUnderPointer ? 0.1 : 0) }
}
