import QtQuick
import Pellar.Kit
import Pellar.Themes

// Brings the chat's end back into view.
Press {
    help: "To the end of the chat"
    corner: 17
    contentItem: Item {
        implicitWidth: 34
        implicitHeight: 34
        Symbol { anchors.centerIn: parent; name: "arrow.down"; size: 13; weight: Font.DemiBold }
    }
    background: Plate {
        radius: 17
        fill: Qt.alpha(Theme.bar.top, 0.9)
        line: Theme.primary(0.14)
        shadow: Qt.rgba(0, 0, 0, 0.25)
        shadowRadius: 6
        shadowY: 2
    }
}
