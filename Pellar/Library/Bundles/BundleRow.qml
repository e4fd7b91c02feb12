import QtQuick
import Pellar.Kit
import Pellar.Themes

// A row of a bundle's contents.
Press {
    id: row

    required property string symbol
    property int depth
    property bool isHeading // of a folder
    property bool isDraft

    z: visualFocus ? 1 : 0 // the next row would cover the ring
    corner: 7
    contentItem: Item {
        readonly property color ink: Qt.alpha(ground.foreground, row.isChosen ? 1 : row.isHeading ? 0.7 : 0.78)
        implicitHeight: 28
        Symbol {
            x: row.depth * 14 + 10
            width: 16
            anchors.verticalCenter: parent.verticalCenter
            name: row.symbol
            size: row.isHeading ? 9 : 12
            weight: row.isHeading ? Font.Bold : Font.Medium
            color: Qt.alpha(ground.foreground, row.isChosen ? 1 : 0.6)
        }
        Words {
            x: row.depth * 14 + 34
            width: parent.width - x - (row.isDraft ? 22 : 10)
            anchors.verticalCenter: parent.verticalCenter
            text: row.text
            font.weight: row.isHeading ? Font.DemiBold : Font.Normal
            color: parent.ink
        }
        DraftDot {
            visible: row.isDraft
            anchors { right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
            Help { text: "A draft: not yet verified by a person" }
        }
    }
    background: RowGround { id: ground; isChosen: row.isChosen; isUnderPointer: row.isUnderPointer }
}
