import QtQuick
import Pellar.Kit
import Pellar.Themes
import Pellar.Window

// The bar at the bottom of the main window from which the others are opened. It can be put away, and brought back by a tab at the edge.
Item {
    id: dock

    property bool isHidden
    property real edgeBelow // from its lower end to the window's

    signal chose(bool isHidden)

    implicitWidth: bar.width
    implicitHeight: bar.height + 8

    Resident {
        isShown: !dock.isHidden
        response: Motion.collapse
        transform: Translate {
            y: dock.isHidden && !Motion.isReduced ? 140 : 0
            Behavior on y { Spring { response: Motion.collapse } }
        }

        Plate {
            id: bar
            width: tiles.width + 16
            height: 60
            radius: 18
            fill: Theme.glass
            innerLine: Theme.bevelLine
            line: Theme.rimLine
            shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.14 : 0.35)
            shadowRadius: 14
            shadowY: 5

            Row {
                id: tiles
                x: 8
                y: 8
                spacing: 10
                Repeater {
                    model: DockItems.all
                    delegate: Row {
                        id: place
                        required property var modelData
                        required property int index
                        spacing: 12
                        DockTile { item: place.modelData; onClicked: place.modelData.open() }
                        Rectangle {
                            anchors.verticalCenter: parent.verticalCenter
                            visible: place.modelData.isSetApart && place.index < DockItems.all.length - 1
                            width: 1
                            height: 30
                            color: Theme.primary(0.18)
                        }
                    }
                }
            }
        }
        Press {
            id: hide
            anchors { left: bar.right; leftMargin: 8; verticalCenter: bar.verticalCenter }
            corner: 7
            help: "Hide the dock"
            onClicked: dock.chose(true)
            contentItem: Item {
                implicitWidth: 26
                implicitHeight: 26
                Symbol { anchors.centerIn: parent; name: "chevron.down"; size: 9; weight: Font.DemiBold; color: Theme.primary(hide.isUnderPointer ? 0.9 : 0.5) }
            }
            background: Plate {
                radius: 7
                fill: Theme.glass
                line: Theme.rimLine
                shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.1 : 0.3)
                shadowRadius: 8
                shadowY: 3
            }
        }
    }
    EdgeTab {
        anchors { bottom: parent.bottom; bottomMargin: dock.isHidden ? -dock.edgeBelow : -dock.edgeBelow - 28; horizontalCenter: parent.horizontalCenter }
        Behavior on anchors.bottomMargin { Spring { response: Motion.collapse } }
        edge: Qt.BottomEdge
        help: "Show the dock"
        enabled: dock.isHidden
        visible: opacity > 0
        opacity: dock.isHidden ? 1 : 0
        Behavior on opacity { Fade { response: Motion.small } }
        onClicked: dock.chose(false)
    }
}
