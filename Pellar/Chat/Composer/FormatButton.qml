import QtQuick
import Pellar.Kit
import Pellar.Themes

// Switches a format of what is written.
Press {
    id: button

    required property string symbol
    property string shortcut

    corner: 7
    spokenRole: Accessible.CheckBox
    contentItem: Item {
        implicitWidth: 28
        implicitHeight: 26
        Symbol {
            anchors.centerIn: parent
            name: button.symbol
            size: 13
            weight: Font.DemiBold
            color: Theme.primary(button.isChosen ? 0.85 : 0.7)
        }
    }
    background: Rectangle {
        radius: 7
        color: button.isChosen ? Qt.alpha(Theme.accent, Theme.isLight ? 0.22 : 0.42) : Theme.primary(button.isUnderPointer ? 0.1 : 0)
    }

    Shortcut { sequence: button.shortcut; enabled: button.enabled && button.visible; onActivated: button.clicked() }
}
