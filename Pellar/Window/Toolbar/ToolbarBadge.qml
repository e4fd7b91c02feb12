import QtQuick
import Pellar.Themes

// A number on a control.
Rectangle {
    id: badge

    required property int count
    property bool isSmall

    implicitWidth: Math.max(implicitHeight, words.implicitWidth + (isSmall ? 7 : 10))
    implicitHeight: isSmall ? 14 : 17
    radius: height / 2

    Words {
        id: words
        anchors.centerIn: parent
        text: Number(badge.count).toLocaleString(Qt.locale(), "f", 0)
        font { pixelSize: badge.isSmall ? 9 : 10; weight: Font.Bold }
        color: badge.color.a < 1 ? Theme.ink : Theme.inkOn(badge.color)
    }
}
