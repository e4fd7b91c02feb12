import QtQuick
import QtQuick.Templates as T
import Pellar.Themes

// Parts the items of a menu.
T.MenuSeparator {
    implicitWidth: 40
    implicitHeight: 9
    contentItem: Item {
        Rectangle {
            anchors { left: parent.left; right: parent.right; margins: 8; verticalCenter: parent.verticalCenter }
            height: 1
            color: Theme.primary(0.12)
        }
    }
}
