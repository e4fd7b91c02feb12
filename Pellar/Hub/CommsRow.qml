import QtQuick
import Pellar.Hub
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// An agent, and the latest line of the main chat with it.
Press {
    id: button

    required property var row // a CommsContact
    required property CommsList list
    property date now

    corner: 9
    help: row.said || row.agent.name
    Accessible.name: row.agent.name
    Accessible.description: line.text
    contentItem: Item {
        implicitHeight: 54
        opacity: button.isChosen ? 0.95 : 0.85
        AgentPicture { id: picture; x: 8; anchors.verticalCenter: parent.verticalCenter; agent: button.row.agent; side: 34 }
        Column {
            anchors { left: picture.right; leftMargin: 10; right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
            spacing: 2
            Item {
                width: parent.width
                height: name.height
                Words { id: name; width: parent.width - time.width - 10; text: button.row.agent.name; font.weight: button.row.isWaiting ? Font.Bold : Font.Medium }
                Words {
                    id: time
                    anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                    text: isNaN(button.row.updated) ? "" : button.list.when(button.row.updated, button.now)
                    font.pixelSize: 10
                    color: button.row.isWaiting ? Theme.accentInk : Theme.secondary
                }
            }
            Item {
                width: parent.width
                height: line.height
                Words {
                    id: line
                    width: parent.width - (dot.visible ? 19 : 0)
                    text: button.row.said || button.row.agent.role || "Say something to begin"
                    font.pixelSize: Theme.caption
                    color: button.row.isWaiting ? Theme.ink : Theme.secondary
                }
                Rectangle {
                    id: dot
                    anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                    visible: button.row.isWaiting
                    width: 9
                    height: 9
                    radius: 4.5
                    color: Theme.accent
                    Accessible.role: Accessible.StaticText
                    Accessible.name: "A message waiting"
                }
            }
        }
    }
    background: RowGround { isChosen: button.isChosen; isUnderPointer: button.isUnderPointer; radius: 9; hover: 0.08; isSoft: true }
}
