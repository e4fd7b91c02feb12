import QtQuick
import Pellar.Themes

// A flat box with a hairline around it, as most controls have.
Rectangle {
    id: box

    property color fill
    property color line

    radius: 7
    color: fill
    Behavior on color { Fade { response: Motion.small } }

    // A rectangle's own border would lie beside its fill, not on it.
    Rectangle {
        anchors.fill: parent
        radius: box.radius
        color: "transparent"
        border.color: box.line
        Behavior on border.color { Fade { response: Motion.small } }
    }
}
