import QtQuick
import Pellar.Kit
import Pellar.Themes

// The large button of the set-up. Its owner gives it a height, and a width where it shall fill one.
Press {
    id: button

    property string symbol
    property bool isProminent
    property bool isDestructive
    property bool isRound
    readonly property color ink: isProminent ? Theme.inkOnAccent : isDestructive ? Theme.redInk : Qt.alpha(Theme.ink, 0.85)

    corner: isRound ? height / 2 : 10
    opacity: enabled ? 1 : 0.45
    contentItem: Item {
        implicitWidth: label.width + (button.isProminent ? 56 : 36)
        Row {
            id: label
            anchors.centerIn: parent
            spacing: 8
            Symbol {
                anchors.verticalCenter: parent.verticalCenter
                visible: button.symbol !== ""
                name: button.symbol
                size: words.font.pixelSize
                weight: Font.DemiBold
                color: button.ink
            }
            Words {
                id: words
                text: button.text
                font { pixelSize: button.isProminent ? 15 : 13; weight: Font.DemiBold }
                color: button.ink
            }
        }
    }
    background: Rectangle {
        radius: button.corner
        color: button.isProminent ? Theme.accent : button.isDestructive ? Qt.alpha(Theme.red, 0.16) : Theme.primary(0.09)
        Rectangle {
            anchors.fill: parent
            radius: parent.radius
            color: Qt.rgba(1, 1, 1, button.isUnderPointer && button.enabled ? 0.14 : 0)
            Behavior on color { Fade { response: Motion.small } }
        }
    }
}
