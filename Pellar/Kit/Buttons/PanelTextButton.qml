import QtQuick
import Pellar.Themes

// A small button with a word, for rows, cards and settings.
Press {
    id: button

    property bool isDestructive

    contentItem: Item {
        implicitWidth: words.implicitWidth + 18
        implicitHeight: 24
        Words {
            id: words
            anchors.centerIn: parent
            text: button.text
            font { pixelSize: 12; weight: Font.Medium }
            color: button.isDestructive ? Theme.redInk : Theme.primary(0.85)
        }
    }
    background: Rectangle {
        radius: 6
        color: button.isDestructive ? Qt.alpha(Theme.red, button.isUnderPointer ? 0.3 : 0.16) : Theme.primary(button.isUnderPointer ? 0.18 : 0.08)
        Behavior on color { Fade { response: Motion.small } }
    }
}
