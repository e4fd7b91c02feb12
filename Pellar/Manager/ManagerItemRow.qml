import QtQuick
import QtQuick.Layouts
import Pellar.Kit
import Pellar.Themes

// One entry of a list: what it is, and at its end an amount, a count or a time.
Press {
    id: button

    required property var row // a ManagerItem

    corner: 10
    text: row.title
    Accessible.name: [row.title, row.detail, row.trailing].filter(words => words !== "").join(", ")
    contentItem: Item {
        implicitHeight: 44
        RowLayout {
            anchors { fill: parent; leftMargin: 8; rightMargin: 8 }
            spacing: 10
            Rectangle {
                visible: button.width > 190 // in a narrow column the words need the room
                implicitWidth: 30
                implicitHeight: 30
                radius: 7
                color: button.isChosen ? Qt.alpha(ground.foreground, 0.16) : Theme.primary(0.06)
                Symbol { anchors.centerIn: parent; name: button.row.symbol; size: 13; weight: Font.Medium; color: ground.quiet }
            }
            Column {
                Layout.fillWidth: true
                spacing: 2
                Words { width: parent.width; text: button.row.title; font.weight: Font.Medium; color: Qt.alpha(ground.foreground, button.isChosen ? 0.95 : 0.85) }
                Words { width: parent.width; visible: text !== ""; text: button.row.detail; font.pixelSize: Theme.caption; color: ground.quiet }
                Item {
                    width: parent.width
                    height: 6
                    visible: button.row.share !== undefined
                    Rectangle {
                        y: 2
                        width: parent.width
                        height: 4
                        radius: 2
                        color: button.isChosen ? Qt.alpha(ground.foreground, 0.25) : Theme.primary(0.1)
                        Rectangle {
                            width: Math.max(Math.min(Math.max(button.row.share ?? 0, 0), 1) * parent.width, 3)
                            height: 4
                            radius: 2
                            color: button.isChosen ? ground.foreground : Qt.alpha(Theme.accent, 0.8)
                        }
                    }
                }
            }
            Words {
                Layout.maximumWidth: button.width * 0.4
                visible: text !== ""
                text: button.row.trailing
                font.pixelSize: Theme.caption
                color: ground.quiet
            }
        }
    }
    background: RowGround { id: ground; isChosen: button.isChosen; isUnderPointer: button.isUnderPointer; radius: 10; hover: 0.07 }
}
