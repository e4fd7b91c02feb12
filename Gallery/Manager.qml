import QtQuick
import Pellar.Kit
import Pellar.Manager
import Pellar.Themes

// The manager's window on three of its sections: the chart, the lists in columns, and the rail with its outline beside them.
Item {
    width: 1000
    height: 1840

    ThemeBackground { anchors.fill: parent }
    Column {
        x: 10
        y: 10
        spacing: 10
        Repeater {
            model: managers
            delegate: Item {
                id: window
                required property var modelData
                width: 980
                height: 600
                ManagerNavigation { id: navigation; height: parent.height; place: window.modelData }
                SidebarSurface {
                    anchors { left: navigation.right; leftMargin: 10; right: parent.right; top: parent.top; bottom: parent.bottom }
                    ManagerSectionPage { anchors.fill: parent; place: window.modelData }
                }
            }
        }
    }
}
