import QtQuick
import Pellar.Kit
import Pellar.Themes
import Pellar.Window

// The title of the panel on the card, and its tabs.
Item {
    id: header

    required property WorkspaceState window
    required property int shown
    readonly property bool hasTabs: window.pages.all[shown].titles.length > 0

    height: 48

    Plate {
        anchors.fill: parent
        radius: 14
        flatEdges: Qt.BottomEdge
        fill: Theme.heading
        opacity: header.hasTabs ? 0 : 1
        Behavior on opacity { Fade { response: Motion.panel } }
    }
    Repeater {
        model: header.window.pages.all.length
        delegate: Resident {
            id: panel
            required property int index
            readonly property var pages: header.window.pages.all[index]
            isShown: header.hasTabs && header.shown === index
            SubtabStrip {
                anchors { bottom: parent.bottom; left: parent.left; right: parent.right }
                groundAbove: 18
                groundCorner: 14
                tabs: panel.pages.titles
                selection: panel.pages.page
                onChose: page => header.window.pages.turn(panel.index, page)
            }
        }
    }
    Row {
        x: 18
        anchors.verticalCenter: parent.verticalCenter
        spacing: 9
        Symbol { anchors.verticalCenter: parent.verticalCenter; name: ToolbarPanels.symbol(header.shown); color: Qt.alpha(Theme.inkOnHeading, Theme.isLight ? 0.85 : 0.6) }
        Words { text: ToolbarPanels.title(header.shown); font { pixelSize: 15; weight: Font.DemiBold } color: Theme.inkOnHeading }
    }
    Row {
        anchors { right: parent.right; rightMargin: 14; verticalCenter: parent.verticalCenter }
        spacing: 10
        QuitButton { visible: header.shown === ToolbarPanel.Settings }
        PanelCloseButton { ink: Theme.inkOnHeading; ring: Theme.inkOnHeading; strength: Theme.isLight ? 0.85 : 0.55; onClicked: header.window.panel = ToolbarPanel.None }
    }
}
