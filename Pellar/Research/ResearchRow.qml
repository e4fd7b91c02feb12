import QtQuick
import Pellar.Kit
import Pellar.Themes

// One run in the list of research, or the form for a new one.
Press {
    id: row

    required property var item // a ResearchItem

    width: parent ? parent.width : implicitWidth
    corner: 9
    text: item.title
    Accessible.description: item.detail

    contentItem: Item {
        implicitHeight: words.height + 18
        Column {
            id: words
            x: 10
            y: 9
            width: parent.width - 20
            spacing: 4
            Item {
                width: parent.width
                height: title.height
                Symbol {
                    id: mark
                    anchors.verticalCenter: parent.verticalCenter
                    visible: row.item.id === ""
                    name: "plus.circle.fill"
                    size: 12
                    weight: Font.Medium
                    color: ground.foreground
                }
                Words {
                    id: title
                    x: mark.visible ? mark.width + 6 : 0
                    width: parent.width - x
                    text: row.text
                    font.weight: Font.DemiBold
                    color: ground.foreground
                }
            }
            Words { width: parent.width; text: row.item.detail; font.pixelSize: 12; color: ground.quiet }
            Words { width: parent.width; visible: text !== ""; text: row.item.note; font.pixelSize: 11; color: row.isChosen ? ground.quiet : Theme.tertiary }
        }
    }
    background: RowGround { id: ground; radius: 9; isChosen: row.isChosen; isUnderPointer: row.isUnderPointer }
}
