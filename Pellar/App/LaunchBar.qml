import QtQuick
import Pellar.Themes

// How far the start has come.
Rectangle {
    id: bar

    property real done // of 1; by another name, a screen reader would hear of every step

    implicitHeight: 6
    radius: 3
    color: Theme.primary(0.12)
    Accessible.role: Accessible.ProgressBar
    Accessible.description: Math.floor(done * 100) + " percent"

    Behavior on done { NumberAnimation { duration: 100 } }
    Plate {
        width: parent.width * Math.max(0, Math.min(1, bar.done))
        height: parent.height
        radius: 3
        fill: Theme.chosen
    }
}
