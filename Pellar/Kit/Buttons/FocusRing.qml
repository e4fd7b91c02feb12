import QtQuick
import Pellar.Themes

// Shows where the keyboard is.
Item {
    property real radius
    property color color: Theme.accent

    Rectangle {
        anchors { fill: parent; margins: -2 }
        radius: parent.radius + 2
        color: "transparent"
        border { width: 2; color: Qt.alpha(parent.color, 0.8) }
    }
}
