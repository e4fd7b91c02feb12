import QtQuick
import Pellar.Kit

// A round button in the box where a message is written.
Press {
    id: button

    implicitWidth: 32
    implicitHeight: 32
    corner: 16
    containmentMask: QtObject {
        function contains(point: point): bool {
            return Math.hypot(point.x - button.width / 2, point.y - button.height / 2) <= button.width / 2
        }
    }
}
