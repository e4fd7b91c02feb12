import QtQuick
import Pellar.Kit
import Pellar.Themes

// A row of page tabs whose open one is joined to the page below. Where they find no room, the row moves so that the one last chosen or
// reached by keyboard is in sight, with its neighbours. The owner keeps the choice:
//   SubtabStrip { tabs: ["Chats", "Files"]; title: tab => tab; selection: page.tab; onChose: tab => page.tab = tab }
Item {
    id: strip

    property var tabs: []
    property var title: tab => String(tab)
    property var symbol // a function from a tab to a symbol's name; without one, tabs have words alone
    property var selection
    property real leading: -1 // where the first tab begins; below zero: the row is centred
    property real groundAbove: -1 // how far the coloured ground reaches above the strip; below zero: no ground
    property real groundCorner // how round the ground's upper corners are, as those of the surface that it lies on
    property bool isDeep // a quiet ground

    readonly property bool isQuiet: groundAbove < 0 || isDeep
    readonly property color line: isQuiet ? Theme.primary(0.14) : Qt.alpha(Theme.inkOnHeading, 0.3)
    readonly property int at: tabs.findIndex(tab => tab == selection)
    property int added // buttons so far: the row tells its count before it has them
    property int looked: at // the tab that is to be seen
    readonly property bool isFull: row.width + Math.max(leading, 0) > width
    readonly property real start: leading >= 0 ? leading : isFull ? 10 : Math.round((width - row.width) / 2)
    readonly property Item current: added > 0 && at >= 0 && at < buttons.count ? buttons.itemAt(at) : null

    signal chose(var tab)

    implicitHeight: 30
    implicitWidth: row.width + Math.max(leading, 0)
    clip: isFull && groundAbove <= 0
    onAtChanged: looked = at
    Accessible.role: Accessible.PageTabList

    OpenTabEdges { id: open; current: strip.current }

    SubtabNotch {
        anchors.fill: parent
        visible: strip.current && strip.groundAbove >= 0
        leading: row.x + open.left
        trailing: row.x + open.right
        groundAbove: strip.groundAbove
        groundCorner: strip.groundCorner
        fill: strip.isDeep ? Theme.deep : Theme.heading
    }
    Row {
        id: row
        readonly property Item seen: strip.isFull && strip.looked >= 0 && strip.added > strip.looked ? buttons.itemAt(strip.looked) : null
        x: strip.start - (seen ? Math.max(0, Math.min(strip.start + width + 10, strip.start + seen.x + (seen.width + strip.width) / 2) - strip.width) : 0)
        Behavior on x { enabled: strip.isFull; Spring { response: Motion.selection } }
        height: parent.height
        spacing: 5
        Repeater {
            id: buttons
            model: strip.tabs
            onItemAdded: ++strip.added
            delegate: Press {
                id: tab
                required property var modelData
                required property int index
                readonly property color ink: isChosen ? Theme.primary(0.95)
                    : strip.isQuiet ? Theme.primary(0.65) : Qt.alpha(Theme.inkOnHeading, Theme.isLight ? 1 : 0.68)
                height: row.height
                text: strip.title(modelData)
                isChosen: modelData == strip.selection
                spokenRole: Accessible.PageTab
                ring: strip.isQuiet ? Theme.accent : Theme.inkOnHeading
                onClicked: strip.chose(modelData)
                onActiveFocusChanged: if (activeFocus) strip.looked = index

                TabLid {
                    anchors.fill: parent
                    z: -1
                    opacity: tab.isChosen ? 0 : 1
                    isClosed: true
                    fill: Qt.rgba(0, 0, 0, strip.isQuiet ? 0.1 : 0.14)
                    Behavior on opacity { Spring { response: Motion.selection } }
                    TabLid { anchors.fill: parent; line: strip.line }
                }
                contentItem: Item {
                    implicitWidth: face.implicitWidth + 18
                    Row {
                        id: face
                        anchors.centerIn: parent
                        spacing: 5
                        Symbol {
                            anchors.verticalCenter: parent.verticalCenter
                            visible: name !== ""
                            name: strip.symbol ? strip.symbol(tab.modelData) : ""
                            size: 9.5
                            weight: Font.DemiBold
                            color: tab.ink
                        }
                        Words {
                            anchors.verticalCenter: parent.verticalCenter
                            text: tab.text.toUpperCase()
                            font { pixelSize: 9; weight: Font.DemiBold; letterSpacing: 0.7 }
                            color: tab.ink
                            Behavior on color { Spring { response: Motion.selection } }
                        }
                    }
                }
            }
        }
    }
    SubtabNotch {
        anchors.fill: parent
        visible: strip.current
        leading: row.x + open.left
        trailing: row.x + open.right
        line: strip.line
    }
}
