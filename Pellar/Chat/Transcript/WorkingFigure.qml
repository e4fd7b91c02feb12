import QtQuick
import Pellar.Chat
import Pellar.Themes

// The mascot, as it walks in the working box.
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
    Artwork {
        anchors.fill: parent
        name: "Shared/Mascot"
        theme: Surroundings.theme
        transform: [
            Rotation { origin { x: 10; y: 22 } angle: figure.swing * 5 },
            Scale { origin.x: 10; xScale: figure.facing },
            Translate { y: -2 * Math.abs(figure.swing) }
        ]
    }
}
