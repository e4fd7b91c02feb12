import QtQuick
import Pellar.Themes

// Points to the right, and down when what belongs to it is open.
Symbol {
    property bool isOpen

    name: "chevron.right"
    size: 9
    weight: Font.DemiBold
    color: Theme.secondary
    rotation: isOpen ? 90 : 0
    Behavior on rotation { Spring { response: Motion.small } }
}
