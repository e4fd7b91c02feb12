import QtQuick
import Pellar.Themes

// Marks a document that nobody has verified.
Rectangle {
    implicitWidth: 6
    implicitHeight: 6
    radius: 3
    color: Qt.alpha(Theme.orange, 0.85)
    Accessible.role: Accessible.Graphic
    Accessible.name: "Draft"
}
