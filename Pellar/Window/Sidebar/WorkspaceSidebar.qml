import QtQuick
import Pellar.Account
import Pellar.Kit
import Pellar.Window

// The left sidebar: all that the workspace holds, in four areas. Each is made when it is first shown, and stays. Below them is the way to
// the hosted service, where there is one.
Item {
    id: sidebar

    required property WorkspaceState window

    signal loggingIn()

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

    SidebarSurface {
        id: card
        width: parent.width
        height: parent.height - (foot.active ? foot.height + 8 : 0)
        SidebarAreaTabs {
            id: tabs
            width: parent.width
            groundCorner: card.radius
            chosen: sidebar.window.area
            onChose: area => sidebar.window.area = area
        }
        Area { area: SidebarArea.Home; sourceComponent: SidebarPlaces { window: sidebar.window } }
        Area { area: SidebarArea.Personnel; sourceComponent: SidebarStaff { window: sidebar.window } }
        Area { area: SidebarArea.Projects; sourceComponent: SidebarProjects { window: sidebar.window } }
        Area { area: SidebarArea.Tools; sourceComponent: SidebarTools { window: sidebar.window } }
    }
    Loader {
        id: foot
        anchors.bottom: parent.bottom
        width: parent.width
        active: CloudAccount.isOffered
        sourceComponent: CloudFoot { onClicked: sidebar.loggingIn() }
    }
}
