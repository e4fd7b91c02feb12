import QtQuick
import Pellar.Kit
import Pellar.Themes

// A small arrow beside a button, which opens what can be set there.
Press {
    id: button

    implicitWidth: 16
    implicitHeight: 24
    contentItem: Item {
        Symbol { anchors.centerIn: parent; name: "chevron.down"; size: 9; weight: Font.Bold; color: Theme.primary(0.6) }
    }
    background: Rectangle { radius: 6; color: Theme.primary(button.isUnderPointer ? 0.1 : 0) }
}
