import QtQuick
import Pellar.Themes

// The ordinary button of forms and dialogs.
Press {
    id: button

    property bool isProminent
    property bool isDestructive
    property bool isLarge

    corner: isLarge ? 8 : 6
    opacity: enabled ? (down ? 0.72 : 1) : 0.45
    contentItem: Item {
        implicitWidth: Math.max(words.implicitWidth + (button.isLarge ? 32 : 22), button.isLarge ? 76 : 0)
        implicitHeight: button.isLarge ? 30 : 24
        Words {
            id: words
            anchors.centerIn: parent
            text: button.text
            font { pixelSize: button.isLarge ? 13 : 12; weight: Font.Medium }
            color: !button.isProminent ? (button.isDestructive ? Theme.redInk : Theme.ink) : button.isDestructive ? Theme.inkOn(Theme.red) : Theme.inkOnChosen
        }
    }
    background: Loader { sourceComponent: button.isProminent ? prominent : plain }

    Component {
        id: prominent
        Plate {
            radius: button.corner
            fill: button.isDestructive ? Theme.red : Theme.chosen
            line: Theme.ramp(Qt.rgba(1, 1, 1, 0.3), Qt.rgba(1, 1, 1, 0.06))
            brightness: button.isUnderPointer ? 0.06 : 0
            Behavior on brightness { Fade { response: Motion.small } }
        }
    }
    Component {
        id: plain
        Box { radius: button.corner; fill: Theme.primary(button.isUnderPointer ? 0.14 : 0.07); line: Theme.primary(0.12) }
    }
}
