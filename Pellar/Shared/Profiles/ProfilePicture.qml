import QtQuick
import Pellar.Shared
import Pellar.Themes

// The picture of whoever or whatever has this handle: a coloured tile with a mark on it.
Plate {
    required property string handle
    required property real side
    property var corner // undefined for a circle
    property bool isGrey
    default property alias mark: middle.data

    implicitWidth: side
    implicitHeight: side
    radius: corner ?? side / 2
    fill: isGrey ? Theme.ramp(Qt.rgba(0.66, 0.66, 0.66, 1), Qt.rgba(0.36, 0.36, 0.36, 1)) : ProfileLook.fill(handle)
    isDiagonal: true
    line: Qt.rgba(1, 1, 1, 0.25)
    shadow: Qt.rgba(0, 0, 0, 0.22)
    shadowRadius: 0.07 * side
    shadowY: 0.03 * side
    Accessible.ignored: true

    Item {
        id: middle
        anchors.fill: parent
    }
}
