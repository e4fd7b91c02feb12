import QtQuick
import Pellar.Kit
import Pellar.Themes

// One short fact in the heading of a profile. It is cut when it is made narrower than its words.
Rectangle {
    id: chip

    property string symbol
    property string text
    property string help // a tooltip, if it has one

    implicitWidth: mark.width + words.implicitWidth + 23
    implicitHeight: 23
    radius: height / 2
    color: Theme.primary(0.07)
    Accessible.role: Accessible.StaticText
    Accessible.name: text
    Accessible.description: help

    Help { text: chip.help }
    Row {
        id: face
        anchors.centerIn: parent
        spacing: 5
        Symbol { id: mark; anchors.verticalCenter: parent.verticalCenter; name: chip.symbol; size: 10; color: Theme.secondary }
        Words {
            id: words
            width: chip.width - mark.width - 23
            anchors.verticalCenter: parent.verticalCenter
            text: chip.text
            font.pixelSize: 12
            color: Theme.primary(0.8)
            Accessible.ignored: true
        }
    }
}
