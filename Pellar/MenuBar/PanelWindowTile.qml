import QtQuick
import Pellar.Kit
import Pellar.Themes

// Opens a window of the program.
Press {
    id: tile

    required property string symbol
    required property var fill // a ramp

    help: "Open " + text
    corner: 11
    contentItem: Item {
        implicitHeight: 61
        Plate {
            anchors.horizontalCenter: parent.horizontalCenter
            width: 42
            height: 42
            radius: 11
            fill: tile.fill
            isDiagonal: true
            scale: tile.isUnderPointer ? 1.06 : 1
            Behavior on scale { Spring { response: Motion.small } }
            Symbol { anchors.centerIn: parent; name: tile.symbol; size: 17; weight: Font.Medium; color: "white" }
        }
        Words {
            y: 47
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            text: tile.text
            font { pixelSize: 11; weight: Font.Medium }
            color: Theme.secondary
        }
    }
}
