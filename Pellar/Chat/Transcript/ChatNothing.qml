import QtQuick
import Pellar.Themes

// What a chat shows before anything was said in it.
Column {
    id: view

    property string symbol
    property string partner
    property string words
    property real room // how high the chat is: in a low one the words matter most

    topPadding: Math.max(8, Math.min(84, room - 250))
    Accessible.role: Accessible.StaticText
    Accessible.name: partner + ", " + words

    Item {
        anchors.horizontalCenter: parent.horizontalCenter
        width: 104
        height: 126
        visible: view.room >= 220
        Plate {
            readonly property real strength: Theme.isLight ? 0.16 : 0.2
            width: 104
            height: 104
            radius: 52
            fill: Theme.ramp(Qt.alpha(Theme.accent, strength), Qt.alpha(Theme.accent, strength * 0.25))
            isDiagonal: true
            line: Qt.alpha(Theme.accent, Theme.isLight ? 0.18 : 0.22)
            Symbol { anchors.centerIn: parent; name: view.symbol; size: 44; color: Qt.alpha(Theme.accent, Theme.isLight ? 0.75 : 0.85) }
        }
    }
    Words {
        width: parent.width
        bottomPadding: 8
        horizontalAlignment: Text.AlignHCenter
        text: view.partner
        font { pixelSize: 24; weight: Font.DemiBold }
    }
    Words {
        anchors.horizontalCenter: parent.horizontalCenter
        width: Math.min(parent.width, 430)
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
        text: view.words
        lineHeight: 1.2
        color: Theme.secondary
    }
}
