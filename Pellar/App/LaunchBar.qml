import QtQuick
import Pellar.Themes

// How far the start has come.
Rectangle {
    id: bar

    property real value

    implicitHeight: 6
    radius: 3
    color: Theme.primary(0.12)
    Accessible.role: Accessible.ProgressBar
    Accessible.description: Math.floor(value * 100) + " percent"

    Behavior on value { NumberAnimation { duration: 100 } }
    Plate {
        width: parent.width * Math.max(0, Math.min(1, bar.value))
        height: parent.height
        radius: 3
        fill: Theme.chosen
    }
}
