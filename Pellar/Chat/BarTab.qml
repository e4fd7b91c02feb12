import QtQuick
import Pellar.Kit
import Pellar.Themes

// One of the tabs of a chat's toolbar.
Press {
    id: tab

    required property string symbol

    implicitWidth: 50
    implicitHeight: 34
    corner: 10
    spokenRole: Accessible.PageTab
    contentItem: Item {
        Symbol {
            anchors.centerIn: parent
            name: tab.symbol
            size: 14
            weight: Font.Medium
            color: !tab.isChosen ? Theme.primary(0.55) : Theme.isLight ? Theme.accentInk : Theme.primary(0.95)
        }
    }
    background: Plate {
        radius: 10
        flatEdges: Qt.BottomEdge
        fill: Theme.primary(0.07)
        opacity: tab.isUnderPointer && !tab.isChosen ? 1 : 0
        Behavior on opacity { Fade { response: Motion.small } }
    }
}
