import QtQuick
import Pellar.Kit
import Pellar.Themes

// Something is under way.
SpinnerDrawing {
    id: spinner

    property real size: 16

    implicitWidth: size
    implicitHeight: size
    color: Theme.secondary
    Accessible.role: Accessible.ProgressBar
    Accessible.name: "Working"

    Timer {
        interval: 100
        repeat: true
        running: spinner.visible
        onTriggered: spinner.step = (spinner.step + 1) % 8
    }
}
