import QtQuick
import Pellar.Kit
import Pellar.Themes

// A colour to choose.
Press {
    id: swatch

    required property string name
    required property color colour

    help: name
    spokenRole: Accessible.RadioButton
    corner: 12
    ring: Theme.ink // the chosen one has a ring in the accent
    contentItem: Item {
        implicitWidth: 24
        implicitHeight: 24
        Box { anchors { fill: parent; margins: 3 } radius: 9; fill: swatch.colour; line: Theme.primary(0.18) }
        Rectangle {
            anchors.fill: parent
            radius: 12
            color: "transparent"
            border { width: 2; color: Theme.accent }
            visible: swatch.isChosen
        }
    }
}
