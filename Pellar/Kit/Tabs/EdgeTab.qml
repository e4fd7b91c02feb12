import QtQuick
import Pellar.Themes

// A small tab at the edge of a window that brings back what is hidden there.
Press {
    id: tab

    required property int edge // Qt.LeftEdge, and so on
    readonly property bool isUpright: edge === Qt.LeftEdge || edge === Qt.RightEdge

    corner: 7
    contentItem: Item {
        implicitWidth: tab.isUpright ? 20 : 26
        implicitHeight: tab.isUpright ? 26 : 20
        Symbol {
            anchors.centerIn: parent
            name: tab.edge === Qt.TopEdge ? "chevron.down" : tab.edge === Qt.LeftEdge ? "chevron.forward"
                : tab.edge === Qt.BottomEdge ? "chevron.up" : "chevron.backward"
            size: 9
            weight: Font.DemiBold
            color: Theme.primary(tab.isUnderPointer ? 0.9 : 0.5)
            Behavior on color { Fade { response: Motion.small } }
        }
    }
    background: Plate {
        radius: 7
        flatEdges: tab.edge
        fill: Theme.glass
        line: Theme.rimLine
        shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.1 : 0.3)
        shadowRadius: 8
        shadowX: tab.edge === Qt.LeftEdge ? 2 : tab.edge === Qt.RightEdge ? -2 : 0
        shadowY: tab.edge === Qt.TopEdge ? 2 : tab.edge === Qt.BottomEdge ? -2 : 0
    }
}
