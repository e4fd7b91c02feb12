import QtQuick
import QtQuick.Templates as T
import Pellar.Themes

// A value between two ends. The owner keeps it: Slider { name: "Strength"; value: picture.strength; onMoved: picture.strength = value }
T.Slider {
    id: slider

    property string name
    property color ink: Theme.accent // of the part up to the value
    property color ground: Theme.primary(0.16)

    implicitWidth: 180
    implicitHeight: 20
    focusPolicy: Qt.TabFocus
    opacity: enabled ? 1 : 0.5
    Accessible.name: name

    background: Rectangle {
        anchors.verticalCenter: parent.verticalCenter
        width: parent.width
        height: 4
        radius: 2
        color: slider.ground
        Rectangle { width: slider.handle.x + slider.handle.width / 2; height: 4; radius: 2; color: slider.ink }
    }
    handle: Rectangle {
        x: slider.visualPosition * (slider.width - width)
        anchors.verticalCenter: parent.verticalCenter
        width: 16
        height: 16
        radius: 8
        color: "white"
        border.color: Qt.rgba(0, 0, 0, 0.14)
        Loader { anchors.fill: parent; active: slider.visualFocus; sourceComponent: FocusRing { radius: 8 } }
    }
}
