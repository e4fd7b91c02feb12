import QtQuick
import Pellar.Themes

// A button for what a page is there for. The prominent one is the first choice.
Press {
    id: button

    property bool isProminent
    property string symbol // before the words, if it has one

    corner: 8
    opacity: enabled ? (down ? 0.72 : 1) : 0.45
    contentItem: Item {
        implicitWidth: words.implicitWidth + words.anchors.leftMargin + 14
        implicitHeight: 30
        Symbol { x: 14; anchors.verticalCenter: parent.verticalCenter; visible: name !== ""; name: button.symbol; size: 12; weight: Font.Medium; color: words.color }
        Words {
            id: words
            anchors { fill: parent; leftMargin: button.symbol === "" ? 14 : 32; rightMargin: 14 }
            horizontalAlignment: Text.AlignHCenter
            verticalAlignment: Text.AlignVCenter
            text: button.text
            font { pixelSize: 13; weight: Font.Medium }
            color: button.isProminent ? Theme.inkOnChosen : Theme.primary(0.9)
        }
    }
    background: Loader { sourceComponent: button.isProminent ? prominent : plain }

    Component {
        id: prominent
        Plate {
            radius: 8
            fill: Theme.chosen
            line: Qt.rgba(1, 1, 1, 0.22)
            brightness: button.isUnderPointer ? 0.09 : 0
            Behavior on brightness { Fade { response: Motion.small } }
        }
    }
    Component {
        id: plain
        Box { radius: 8; fill: Theme.primary(button.isUnderPointer ? 0.17 : 0.08); line: Theme.primary(button.isUnderPointer ? 0.24 : 0.1) }
    }
}
