import QtQuick
import Pellar.Themes

// A square button with a symbol. The green one adds something.
Press {
    id: button

    required property string symbol
    property bool isGreen
    property real side: 28

    corner: 7
    contentItem: Item {
        implicitWidth: button.side
        implicitHeight: button.side
        Symbol {
            anchors.centerIn: parent
            name: button.symbol
            size: (button.isGreen ? 12 : 11) - (button.side < 28 ? 1 : 0)
            weight: button.isGreen ? Font.Bold : Font.DemiBold
            color: button.isGreen ? "white" : Theme.primary(button.isUnderPointer ? 0.95 : 0.75)
            Behavior on color { Fade { response: Motion.small } }
        }
    }
    background: Loader { sourceComponent: button.isGreen ? green : plain }

    Component {
        id: green
        Plate {
            radius: 7
            fill: Theme.ramp(Qt.rgba(0.27, 0.8, 0.45, 1), Qt.rgba(0.09, 0.58, 0.3, 1))
            line: Qt.rgba(1, 1, 1, button.isUnderPointer ? 0.35 : 0.15)
            brightness: button.isUnderPointer ? 0.06 : 0
            Behavior on brightness { Fade { response: Motion.small } }
        }
    }
    Component {
        id: plain
        Box { fill: Theme.primary(button.isUnderPointer ? 0.09 : 0.05); line: Theme.primary(0.12) }
    }
}
