import QtQuick
import Pellar.Kit
import Pellar.Manager
import Pellar.Themes

// Who answers to whom: as a tree, or by team or role.
ManagerScroll {
    id: page

    readonly property string tab: place.tab.name

    Loader {
        width: parent.width
        sourceComponent: page.tab === "Teams" ? teams : page.tab === "Roles" ? roles : tree
    }
    Component {
        id: tree
        PageRows {
            model: page.place.tree
            each: 44
            delegate: OrgRow {
                required property var row // an OrgPlace
                width: ListView.view.width
                node: row.node
                at: row
                isChosen: row.id === page.place.marked
                onClicked: page.place.chooseNode(row.node)
                onDoubleClicked: page.place.openHit()
            }
        }
    }
    Component {
        id: teams
        Item {
            implicitHeight: cards.count > 0 ? grid.height : Math.max(nothing.height, 160)
            Grid {
                id: grid
                width: parent.width
                columns: Math.max(1, Math.floor((width + 12) / 312))
                spacing: 12
                Repeater {
                    id: cards
                    model: page.place.teams
                    delegate: TeamCard {
                        width: (grid.width - (grid.columns - 1) * 12) / grid.columns
                        isChosen: row.head.id === page.place.marked
                        onClicked: page.place.chooseNode(row.head)
                        onDoubleClicked: page.place.openHit()
                    }
                }
            }
            Words {
                id: nothing
                anchors { left: parent.left; right: parent.right; verticalCenter: parent.verticalCenter }
                visible: cards.count === 0
                text: "The workspace's teams are shown here. One is made in the main window, under Personnel."
                font.pixelSize: Theme.callout
                color: Theme.tertiary
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
            }
        }
    }
    Component {
        id: roles
        Column {
            spacing: 16
            Repeater {
                model: page.place.roles
                delegate: Column {
                    id: role
                    required property var row // a ShownGroup
                    width: parent.width
                    spacing: 6
                    ManagerHeading { text: role.row.title }
                    GridView {
                        id: members
                        readonly property int columns: Math.max(1, Math.floor((width + 8) / 248))
                        width: parent.width
                        height: Math.ceil(count / columns) * cellHeight
                        cellWidth: width / columns
                        cellHeight: 48
                        interactive: false
                        currentIndex: -1
                        model: role.row.rows
                        RowStop { view: members }
                        delegate: OrgRow {
                            required property var row // an OrgNode
                            width: members.cellWidth - 8
                            node: row
                            onClicked: page.place.hit(row.id)
                            onDoubleClicked: page.place.openHit()
                            Keys.onReturnPressed: page.place.openHit() // there is nothing to choose here
                        }
                    }
                }
            }
        }
    }
}
