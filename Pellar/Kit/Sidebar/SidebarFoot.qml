import QtQuick
import Pellar.Themes

// A wide button below a sidebar: what goes into it stands in a row.
Press {
    id: foot

    default property alias face: row.data

    width: parent ? parent.width : implicitWidth
    corner: 12
    contentItem: Item {
        implicitHeight: row.height + 28
        Item {
            id: row
            anchors { left: parent.left; leftMargin: 12; right: parent.right; rightMargin: 12; verticalCenter: parent.verticalCenter }
            height: 32
            opacity: foot.isUnderPointer ? 0.98 : 0.85
        }
    }
    background: SidebarSurface {
        Rectangle {
            anchors.fill: parent
            radius: 12
            color: Theme.primary(foot.isUnderPointer ? 0.06 : 0)
            Behavior on color { Fade { response: Motion.small } }
        }
    }
}
