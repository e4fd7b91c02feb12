import QtQuick
import Pellar.Themes

// The box around what can be typed into.
Box {
    property bool isFocused

    fill: Theme.isLight ? Qt.rgba(1, 1, 1, 0.72) : Qt.rgba(0, 0, 0, 0.22)
    line: isFocused ? Theme.accent : Theme.primary(0.14)

    Rectangle {
        anchors { fill: parent; margins: -2.5 }
        radius: parent.radius + 2.5
        color: "transparent"
        border { width: 2.5; color: Qt.alpha(Theme.accent, 0.28) }
        visible: parent.isFocused
    }
}
