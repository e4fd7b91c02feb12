import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// Names the workspace on screen, and opens the list of all.
SidebarSurface {
    id: bar

    required property WorkspaceSwitch workspaces
    property Popover panel // while it is open

    signal wantsNew()

    implicitHeight: 30
    radius: 9

    Press {
        anchors.fill: parent
        corner: 9
        text: bar.workspaces.current.name
        help: "Workspaces: each keeps its own agents, projects and chats"
        Accessible.name: "Workspace: " + text
        onClicked: {
            if (bar.panel)
                return bar.panel.close()
            bar.panel = panels.createObject(bar)
            bar.panel.open()
        }
        contentItem: Item {
            Symbol {
                width: 34
                anchors.verticalCenter: parent.verticalCenter
                name: bar.workspaces.current.symbol || "house.fill"
                weight: Font.Medium
            }
            Rectangle { x: 34; width: 1; height: 16; anchors.verticalCenter: parent.verticalCenter; color: Theme.primary(0.18) }
            Words {
                x: 45
                width: chevron.x - x - 8
                visible: width > 30
                anchors.verticalCenter: parent.verticalCenter
                text: bar.workspaces.current.name
                font.weight: Font.Medium
            }
            Symbol {
                id: chevron
                anchors { right: parent.right; rightMargin: 12; verticalCenter: parent.verticalCenter }
                name: "chevron.up.chevron.down"
                size: 9
                weight: Font.DemiBold
                color: Theme.secondary
            }
        }
    }
    Component {
        id: panels
        Popover {
            id: popover
            padding: 0
            name: "Workspaces"
            onAboutToHide: bar.panel = null
            property bool wantsNew
            onClosed: {
                destroy()
                if (wantsNew)
                    Qt.callLater(bar.wantsNew) // the keyboard is back by then, and the form gives it back there
            }
            WorkspacePanel { workspaces: bar.workspaces; onClosed: popover.close(); onWantsNew: popover.wantsNew = true }
        }
    }
}
