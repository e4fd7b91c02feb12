import QtQuick
import Pellar.App
import Pellar.Themes

// How much of a download is there. While nobody knows how large it is, a piece goes to and fro.
Item {
    id: bar

    property var progress // from 0 to 1, or undefined
    readonly property bool isKnown: progress !== undefined

    implicitHeight: known.implicitHeight

    LaunchBar { id: known; anchors.fill: parent; done: bar.progress ?? 0; Accessible.name: "Download" }
    Plate {
        id: piece
        width: bar.width / 4
        height: bar.height
        radius: 3
        fill: Theme.chosen
        visible: !bar.isKnown
        SequentialAnimation on x {
            running: piece.visible && !Motion.isReduced
            loops: Animation.Infinite
            NumberAnimation { from: 0; to: bar.width - piece.width; duration: 900; easing.type: Easing.InOutQuad }
            NumberAnimation { from: bar.width - piece.width; to: 0; duration: 900; easing.type: Easing.InOutQuad }
        }
    }
}
