import QtQuick
import Pellar.Themes

// Marks the picture of something that is played.
Rectangle {
    width: 20
    height: 20
    radius: 10
    color: Qt.rgba(0, 0, 0, 0.55)

    Symbol { anchors.centerIn: parent; anchors.horizontalCenterOffset: 0.5; name: "play.fill"; size: 8; weight: Font.Bold; color: "white" }
}
