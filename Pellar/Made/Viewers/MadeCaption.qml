import QtQuick
import Pellar.Themes

// The line below a made thing, with a green dot while it is served.
Item {
    id: caption

    property bool isRunning
    property alias text: words.text
    property alias font: words.font

    implicitHeight: words.height

    Rectangle { anchors.verticalCenter: parent.verticalCenter; visible: caption.isRunning; width: 6; height: 6; radius: 3; color: Qt.rgba(0.2, 0.74, 0.42, 1) }
    Words { id: words; x: caption.isRunning ? 11 : 0; width: parent.width - x; color: Theme.secondary }
}
