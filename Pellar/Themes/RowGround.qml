import QtQuick
import Pellar.Themes

// What lies behind a row of a list. The row draws its words in `foreground`, and those that matter less in `quiet`.
Item {
    id: ground

    property bool isChosen
    property bool isUnderPointer
    property bool isSoft // a chosen row keeps its ink, on a breath of the accent
    property real radius: 7
    property real hover: 0.06
    readonly property color foreground: isChosen && !isSoft ? Theme.inkOnChosen : Theme.ink
    readonly property color quiet: isChosen && !isSoft ? Theme.inkOnChosen : Theme.secondary

    Rectangle {
        anchors.fill: parent
        radius: ground.radius
        color: Theme.primary(ground.isUnderPointer && !ground.isChosen ? ground.hover : 0)
        Behavior on color { Fade { response: Motion.small } }
    }
    Loader {
        anchors.fill: parent
        active: ground.isChosen
        sourceComponent: ground.isSoft ? soft : full
    }

    Component {
        id: full
        Plate {
            radius: ground.radius
            fill: Theme.chosen
            line: Theme.ramp(Qt.rgba(1, 1, 1, 0.38), Qt.rgba(1, 1, 1, 0.04))
            shadow: Qt.alpha(Theme.chosen.bottom, Theme.isLight ? 0.3 : 0.45)
            shadowRadius: 5
            shadowY: 2
        }
    }
    Component {
        id: soft
        Plate {
            readonly property real strength: Theme.isLight ? 0.2 : 0.3
            radius: ground.radius
            fill: Theme.ramp(Qt.alpha(Theme.accent, strength), Qt.alpha(Theme.accent, strength * 0.25))
            isDiagonal: true
            line: Qt.alpha(Theme.accent, Theme.isLight ? 0.28 : 0.34)
        }
    }
}
