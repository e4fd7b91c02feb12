import QtQuick
import Pellar.Kit
import Pellar.Window

// The left sidebar: all that the workspace holds, in four areas.
SidebarSurface {
    id: sidebar

    required property WorkspaceState window

    SidebarAreaTabs {
        id: tabs
        width: parent.width
        groundCorner: sidebar.radius
        chosen: sidebar.window.area
        onChose: area => sidebar.window.area = area
    }
    SidebarPlaces {
        anchors { top: tabs.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        visible: sidebar.window.area === SidebarArea.Home
        window: sidebar.window
    }
}
