import QtQuick
import Pellar.Kit
import Pellar.Themes

// A model that can be picked.
Press {
    id: row

    property string name
    property string detail // a second line
    property var columns: [] // { text, width } each

    corner: 7
    text: name
    contentItem: Item {
        implicitHeight: Math.max(36, names.height + 6)
        Symbol {
            x: 10
            anchors.verticalCenter: parent.verticalCenter
            name: row.isChosen ? "checkmark.circle.fill" : "circle"
            color: row.isChosen ? Theme.accentInk : Theme.tertiary
        }
        Column {
            id: names
            anchors { left: parent.left; leftMargin: 34; right: cells.left; rightMargin: 8; verticalCenter: parent.verticalCenter }
            spacing: 1
            Words { width: parent.width; text: row.name; font.weight: Font.Medium; elide: Text.ElideMiddle }
            Words {
                width: parent.width
                visible: text !== ""
                text: row.detail
                font.pixelSize: Theme.caption
                color: Theme.secondary
                elide: Text.ElideMiddle
            }
        }
        Row {
            id: cells
            anchors { right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
            Repeater {
                model: row.columns
                delegate: Words {
                    required property var modelData
                    width: modelData.width
                    horizontalAlignment: Text.AlignRight
                    text: modelData.text || "–"
                    font.pixelSize: Theme.caption
                    color: Theme.secondary
                }
            }
        }
    }
    background: Rectangle {
        radius: 7
        color: row.isChosen ? Qt.alpha(Theme.accent, 0.18) : Theme.primary(row.isUnderPointer ? 0.06 : 0)
    }
}
