import QtQuick
import Pellar.Themes

// The ground of the toolbar's controls.
Item {
    id: capsule

    property bool isLit
    property bool isUnderPointer

    Plate {
        anchors.fill: parent
        radius: height / 2
        fill: Theme.glass
        innerLine: Theme.bevelLine
        line: Theme.rimLine
        shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.048 : 0.18)
        shadowRadius: 6
        shadowY: 2
    }
    Rectangle {
        anchors.fill: parent
        radius: height / 2
        color: Qt.alpha(Theme.accent, capsule.isLit ? (Theme.isLight ? 0.22 : 0.42) : 0)
        Behavior on color { Fade { response: Motion.small } }
        border.color: capsule.isLit ? Qt.alpha(Theme.accent, 0.55) : Theme.primary(capsule.isUnderPointer ? 0.22 : 0)
        Behavior on border.color { Fade { response: Motion.small } }
    }
}
