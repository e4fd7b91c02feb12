import QtQuick
import Pellar.Themes

// A row with a symbol and a title that can be chosen.
Press {
    id: row

    required property string symbol

    width: parent ? parent.width : implicitWidth
    z: visualFocus ? 1 : 0 // the next row would cover the ring
    corner: 7
    contentItem: Item {
        readonly property color ink: Qt.alpha(ground.foreground, row.isChosen ? 0.97 : 0.9)
        implicitWidth: words.implicitWidth + 51
        implicitHeight: 28
        Symbol {
            x: 10
            width: 16
            anchors.verticalCenter: parent.verticalCenter
            name: row.symbol
            size: 12
            weight: Font.Medium
            color: parent.ink
        }
        Words {
            id: words
            x: 35
            width: parent.width - x - 16
            anchors.verticalCenter: parent.verticalCenter
            text: row.text
            color: parent.ink
        }
    }
    background: RowGround { id: ground; isChosen: row.isChosen; isUnderPointer: row.isUnderPointer }
}
