import QtQuick
import Pellar.Kit
import Pellar.Manager
import Pellar.Themes

// A team with its members, its lead first.
Press {
    id: card

    required property var row // a ShownGroup
    readonly property var node: row.head // an OrgNode

    corner: 10
    text: node.title
    Accessible.name: [node.title, node.detail, node.team.description].filter(words => words !== "").join(", ")
    contentItem: Item {
        implicitHeight: column.height + 16
        Column {
            id: column
            x: 8
            y: 8
            width: parent.width - 16
            spacing: 4
            OrgFace { x: 8; width: parent.width - 16; node: card.node; side: 38 }
            SidebarNote { visible: text !== ""; leftPadding: 8; rightPadding: 8; topPadding: 0; bottomPadding: 4; text: card.node.team.description; color: Theme.secondary }
            Rectangle { width: parent.width; height: 1; color: Theme.primary(0.14) }
            Repeater {
                model: card.row.rows
                delegate: OrgFace { required property var row; x: 8; width: parent.width - 16; node: row }
            }
            SidebarNote { visible: card.row.count === 0; leftPadding: 8; rightPadding: 8; topPadding: 8; bottomPadding: 8; text: "No members" }
        }
    }
    background: OrgGround { isChosen: card.isChosen }
}
