import QtQuick
import Pellar.Kit
import Pellar.Window

// The left sidebar: all that the workspace holds, in four areas. Each is made when it is first shown, and stays.
SidebarSurface {
    id: sidebar

    required property WorkspaceState window

    component Area: Loader {
        required property int area
        readonly property bool isShown: sidebar.window.area === area

        function load() { active = active || isShown }

        anchors { top: tabs.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        visible: isShown
        active: false
        onIsShownChanged: load()
        Component.onCompleted: load()
    }

    SidebarAreaTabs {
        id: tabs
        width: parent.width
        groundCorner: sidebar.radius
        chosen: sidebar.window.area
        onChose: area => sidebar.window.area = area
    }
    Area { area: SidebarArea.Home; sourceComponent: SidebarPlaces { window: sidebar.window } }
    Area { area: SidebarArea.Personnel; sourceComponent: SidebarStaff { window: sidebar.window } }
    Area { area: SidebarArea.Projects; sourceComponent: SidebarProjects { window: sidebar.window } }
    Area { area: SidebarArea.Tools; sourceComponent: SidebarTools { window: sidebar.window } }
}
