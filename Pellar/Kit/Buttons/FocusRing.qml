import QtQuick
import Pellar.Themes

// Shows where the keyboard is.
Item {
    property real radius

    Rectangle {
        anchors { fill: parent; margins: -2 }
        radius: parent.radius + 2
        color: "transparent"
        border { width: 2; color: Qt.alpha(Theme.accent, 0.8) }
    }
}
