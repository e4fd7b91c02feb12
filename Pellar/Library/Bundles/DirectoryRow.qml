import QtQuick
import Pellar.Kit
import Pellar.Themes

// One knowledge bundle in a list of them.
Press {
    id: row

    required property var listed // a ListedBundle

    width: parent ? parent.width : implicitWidth
    corner: 9
    text: listed.bundle.title
    Accessible.name: text + ", " + listed.counts + (listed.bundle.locked ? ", locked" : "")
    Accessible.description: listed.bundle.description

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
                Words {
                    id: title
                    width: Math.min(implicitWidth, parent.width - (lock.visible ? lock.width + 6 : 0))
                    text: row.text
                    font.weight: Font.DemiBold
                    color: ground.foreground
                }
                Symbol {
                    id: lock
                    anchors { left: title.right; leftMargin: 6; verticalCenter: parent.verticalCenter }
                    visible: row.listed.bundle.locked
                    name: "lock.fill"
                    size: 9
                    color: ground.quiet
                    Help { text: "Locked: nothing in it can be changed" }
                }
            }
            Words {
                width: parent.width
                text: row.listed.bundle.description
                font.pixelSize: 12
                color: ground.quiet
                wrapMode: Text.Wrap
                maximumLineCount: 2
                elide: Text.ElideRight
            }
            Words { width: parent.width; text: row.listed.counts; font.pixelSize: 11; color: row.isChosen ? ground.quiet : Theme.tertiary }
        }
    }
    background: RowGround { id: ground; radius: 9; isChosen: row.isChosen; isUnderPointer: row.isUnderPointer }
}
