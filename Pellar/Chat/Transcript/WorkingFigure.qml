import QtQuick
import Pellar.Chat
import Pellar.Themes

// The little figure of the working box.
Item {
    id: figure

    property real swing // of its steps, from -1 to 1
    property real facing: 1 // 1 to the right, -1 to the left
    property bool isLit

    width: 20
    height: 22
    Accessible.ignored: true

    Loader {
        anchors.centerIn: parent
        active: figure.isLit
        sourceComponent: Glow { width: 44; height: 44; color: Theme.isLight ? "white" : Theme.headline.top; strength: Theme.isLight ? 0.35 : 0.55 }
    }
    Item {
        anchors.fill: parent
        transform: [
            Rotation { origin { x: 10; y: 22 } angle: figure.swing * 5 },
            Scale { origin.x: 10; xScale: figure.facing },
            Translate { y: -2 * Math.abs(figure.swing) }
        ]
        Rectangle { x: 4; y: 17; width: 4; height: 5; radius: 2; color: Theme.chosen.bottom }
        Rectangle { x: 12; y: 17; width: 4; height: 5; radius: 2; color: Theme.chosen.bottom }
        Rectangle { x: 9; y: 0; width: 2; height: 4; radius: 1; color: Theme.chosen.bottom }
        Plate { x: 1; y: 3; width: 18; height: 16; radius: 7; fill: Theme.headline; line: Qt.rgba(1, 1, 1, 0.35) }
        Rectangle { x: 5; y: 6; width: 13; height: 8; radius: 4; color: Qt.rgba(1, 1, 1, 0.92) }
        Rectangle { x: 9; y: 8; width: 2; height: 4; radius: 1; color: "#1B2233" }
        Rectangle { x: 14; y: 8; width: 2; height: 4; radius: 1; color: "#1B2233" }
    }
}
