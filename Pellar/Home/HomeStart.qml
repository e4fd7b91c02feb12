import QtQuick
import Pellar.Kit
import Pellar.Themes

// A large tile of the home page that begins something.
Press {
    id: tile

    required property string symbol

    implicitWidth: Math.max(232, face.implicitWidth + 48)
    implicitHeight: 92
    corner: 20

    contentItem: Item {
        Row {
            id: face
            anchors.centerIn: parent
            spacing: 14
            Symbol { anchors.verticalCenter: parent.verticalCenter; name: tile.symbol; size: 29; color: Theme.accentInk }
            Words { anchors.verticalCenter: parent.verticalCenter; text: tile.text; font { pixelSize: 18; weight: Font.DemiBold } }
        }
    }
    background: Item {
        readonly property real strength: tile.isUnderPointer ? 0.26 : 0.17
        Plate {
            anchors.fill: parent
            radius: 20
            fill: Theme.glass
            innerLine: Theme.bevelLine
            line: Theme.rimLine
            shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.09 : 0.32)
            shadowRadius: 3
            shadowY: 2
        }
        Plate {
            anchors.fill: parent
            radius: 20
            isDiagonal: true
            fill: Theme.ramp(Qt.alpha(Theme.accent, parent.strength), Qt.alpha(Theme.accent, parent.strength * 0.25))
            line: Qt.alpha(Theme.accent, tile.isUnderPointer ? 0.55 : 0.28)
        }
    }
}
