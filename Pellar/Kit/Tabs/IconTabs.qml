import QtQuick
import Pellar.Kit
import Pellar.Themes

// Tabs with symbols, whose open one is joined to the page below. The owner keeps the choice:
//   IconTabs { tabs: [1, 2]; symbol: tab => …; name: tab => …; chosen: page.tab; onChose: tab => page.tab = tab }
Item {
    id: strip

    property var tabs: []
    property var symbol: tab => ""
    property var name: tab => String(tab)
    property var chosen
    property bool isCentered // each tab is 60 wide, in the middle; otherwise they share the whole width
    property bool showsNames
    property real groundCorner // how round the upper corners of the surface are that it lies on
    property bool isPlain // no ground of its own, and a faint line
    property real margin: 10 // beside tabs that share the width

    readonly property real side: isCentered ? 60 : Math.max(0, width - 2 * margin) / Math.max(tabs.length, 1)
    readonly property real start: isCentered ? (width - tabs.length * 60) / 2 : margin
    property real selected: Math.max(0, tabs.findIndex(tab => tab == chosen))
    readonly property color rail: {
        const rim = Theme.values.rim.colour, ink = Theme.ink
        const mixed = (from, to) => Theme.isLight ? from + (to - from) * 0.18 : from
        return Qt.rgba(mixed(rim.r, ink.r), mixed(rim.g, ink.g), mixed(rim.b, ink.b), Theme.isLight ? 1 : 0.8)
    }

    signal chose(var tab)

    implicitHeight: 44
    Accessible.role: Accessible.PageTabList
    Behavior on selected { Spring { response: Motion.selection } }

    SubtabNotch {
        anchors.fill: parent
        leading: strip.start + strip.side * strip.selected
        trailing: leading + strip.side
        headroom: 8
        radius: 10
        flare: 10
        groundAbove: 0
        groundCorner: strip.groundCorner
        fill: Theme.deep
        visible: !strip.isPlain
    }
    SubtabNotch {
        anchors.fill: parent
        leading: strip.start + strip.side * strip.selected
        trailing: leading + strip.side
        headroom: 8
        radius: 10
        flare: 10
        line: strip.isPlain ? Theme.primary(0.14) : strip.rail
    }
    Row {
        x: strip.start
        y: 8
        height: parent.height - y
        Repeater {
            model: strip.tabs
            delegate: Press {
                id: tab
                required property var modelData
                readonly property color ink: Theme.primary(isChosen ? 0.95 : 0.55)
                width: strip.side
                height: parent.height
                corner: 10
                text: strip.name(modelData)
                help: text
                isChosen: modelData == strip.chosen
                spokenRole: Accessible.PageTab
                onClicked: strip.chose(modelData)

                contentItem: Item {
                    Row {
                        anchors.centerIn: parent
                        spacing: 6
                        Symbol {
                            anchors.verticalCenter: parent.verticalCenter
                            name: strip.symbol(tab.modelData)
                            size: strip.showsNames ? 12 : 14
                            weight: Font.Medium
                            color: tab.ink
                        }
                        Words {
                            anchors.verticalCenter: parent.verticalCenter
                            visible: strip.showsNames
                            text: tab.text
                            font { pixelSize: 12; weight: Font.Medium }
                            color: tab.ink
                        }
                    }
                }
                background: Plate {
                    radius: 10
                    flatEdges: Qt.BottomEdge
                    fill: Theme.primary(tab.isUnderPointer && !tab.isChosen ? 0.05 : 0)
                }
            }
        }
    }
}
