import QtQuick
import Pellar.Kit
import Pellar.Manager
import Pellar.Themes

// The tabs of the chosen section, and below them what can be chosen there.
Item {
    id: sidebar

    required property ManagerPlace place
    property var closed: [] // the titles of the folded groups, in all tabs

    IconTabs {
        id: tabs
        width: parent.width
        tabs: sidebar.place.tabs
        symbol: tab => sidebar.place.tabNamed(tab).symbol
        name: tab => sidebar.place.tabNamed(tab).name
        chosen: sidebar.place.tab.id
        isCentered: true
        groundCorner: 12
        onChose: tab => sidebar.place.chooseTab(tab)
    }
    SidebarList {
        id: list
        anchors { top: tabs.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }

        Connections {
            target: sidebar.place
            function onTabChanged() { list.contentY = 0 }
        }
        Repeater {
            id: groups
            model: sidebar.place.groups
            delegate: SidebarSection {
                id: group
                required property var row // a ShownGroup
                title: row.title
                closed: sidebar.closed
                onFolded: titles => sidebar.closed = titles
                PageRows {
                    model: group.row.rows
                    each: 28
                    spacing: 2
                    delegate: SidebarRow {
                        required property var row
                        width: ListView.view.width
                        text: row.title
                        symbol: row.symbol
                        isChosen: row.id === sidebar.place.row
                        onClicked: sidebar.place.chooseRow(row)
                        onDoubleClicked: {} // once is enough: the second click would let go of it
                    }
                }
            }
        }
        SidebarNote { visible: groups.count === 0 && sidebar.place.isRead; text: sidebar.place.tab.about }
    }
}
