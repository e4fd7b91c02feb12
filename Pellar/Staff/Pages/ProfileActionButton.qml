import QtQuick
import Pellar.Kit
import Pellar.Themes

// A small button with a symbol and a word, at the top of a profile.
Press {
    id: button

    required property string symbol

    opacity: enabled ? 1 : 0.5
    contentItem: Item {
        implicitWidth: face.implicitWidth + 18
        implicitHeight: 24
        Row {
            id: face
            anchors.centerIn: parent
            spacing: 5
            Symbol { anchors.verticalCenter: parent.verticalCenter; name: button.symbol; size: 12; weight: Font.Medium; color: words.color }
            Words {
                id: words
                text: button.text
                font { pixelSize: 12; weight: Font.Medium }
                color: Theme.primary(button.isUnderPointer ? 0.9 : 0.6)
                Behavior on color { Fade { response: Motion.small } }
            }
        }
    }
    background: Rectangle {
        radius: 6
        color: Theme.primary(button.isUnderPointer ? 0.12 : 0.06)
        Behavior on color { Fade { response: Motion.small } }
    }
}
