import QtQuick
import Pellar.AIs
import Pellar.Themes

// How much of a provider's tokens is used.
Rectangle {
    id: row

    required property var allotment
    readonly property bool isShort: allotment.share >= 0.8
    readonly property color tint: allotment.share >= 0.95 ? Theme.red : isShort ? Theme.orange : Theme.accent

    width: parent ? parent.width : 0
    height: column.height + 24
    radius: 10
    color: Theme.primary(0.05)
    Accessible.role: Accessible.StaticText
    Accessible.name: allotment.provider + ": " + allotment.percent + " used, " + allotment.leftWords + " tokens left"

    Column {
        id: column
        x: 14
        y: 12
        width: parent.width - 28
        spacing: 9
        Item {
            width: parent.width
            height: 16
            ProviderMark { id: mark; width: 16; height: 16; provider: row.allotment.provider; color: Theme.primary(0.85) }
            Words {
                anchors { left: mark.right; leftMargin: 9; verticalCenter: parent.verticalCenter }
                text: row.allotment.provider
                font.weight: Font.DemiBold
                Accessible.ignored: true
            }
            Words {
                anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                text: row.allotment.percent + " used"
                font { pixelSize: 12; weight: Font.Medium }
                color: row.allotment.share >= 0.95 ? Theme.red : row.isShort ? Theme.amber : Theme.secondary
                Accessible.ignored: true
            }
        }
        Rectangle {
            width: parent.width
            height: 8
            radius: 4
            color: Theme.primary(0.1)
            Rectangle { width: Math.max(8, parent.width * row.allotment.share); height: 8; radius: 4; color: row.tint }
        }
        Item {
            width: parent.width
            height: used.height
            Words { id: used; text: row.allotment.usedWords; font.pixelSize: Theme.caption; color: Theme.secondary; Accessible.ignored: true }
            Words {
                anchors.right: parent.right
                text: row.allotment.leftWords + " left"
                font.pixelSize: Theme.caption
                color: Theme.secondary
                Accessible.ignored: true
            }
        }
    }
}
