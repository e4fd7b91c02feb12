import QtQuick
import Pellar.Home
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// The ready starts, as a grid or a list, and the page of one of them.
Item {
    id: view

    property string folder // of the chat that is to do the work
    property var workspace // in which that chat is
    property var opened // the start whose page is shown
    property var last // the one whose page is kept

    signal started(string text, var files, var workspace)
    signal closed()

    function open(capability: var) {
        last = capability
        opened = capability
    }

    onVisibleChanged: if (visible) ready.refresh()
    Component.onCompleted: ready.refresh()

    QuickStart {
        id: ready
        onBegun: (request, work, workspace) => {
            view.started(work.words, work.files, workspace)
            if (view.last?.id !== request.capability.id)
                return
            view.opened = undefined
            view.last = undefined // ends this page
        }
    }
    PreferenceText { id: layout; key: "quickStartLayout" }

    Item {
        id: header
        width: parent.width
        height: 43

        Row {
            anchors { left: parent.left; leftMargin: view.opened ? 12 : 18; verticalCenter: parent.verticalCenter }
            spacing: 8
            PanelIconButton {
                visible: view.opened !== undefined
                symbol: "chevron.left"
                help: "Back to Quick Start"
                onClicked: view.opened = undefined
            }
            Symbol { anchors.verticalCenter: parent.verticalCenter; visible: !view.opened; name: "tablecells"; size: 14; weight: Font.DemiBold }
            Words {
                anchors.verticalCenter: parent.verticalCenter
                text: view.opened ? view.opened.title : "Quick Start"
                font { pixelSize: 14; weight: Font.DemiBold }
            }
            Words {
                anchors.verticalCenter: parent.verticalCenter
                leftPadding: 4
                visible: !view.opened
                text: "What would you like to make?"
                font.pixelSize: 12
                color: Theme.secondary
            }
        }
        Row {
            anchors { right: parent.right; rightMargin: 13; verticalCenter: parent.verticalCenter }
            spacing: 14
            PillSwitch {
                anchors.verticalCenter: parent.verticalCenter
                visible: !view.opened
                name: "Layout"
                options: ["grid", "list"]
                symbol: option => option === "grid" ? "square.grid.2x2" : "list.bullet"
                title: option => option === "grid" ? "Grid" : "List"
                chosen: layout.text === "list" ? "list" : "grid"
                onChose: option => layout.text = option
            }
            PanelCloseButton { anchors.verticalCenter: parent.verticalCenter; onClicked: view.closed() }
        }
    }
    Rectangle { id: rule; anchors.top: header.bottom; width: parent.width; height: 1; color: Theme.primary(0.14) }
    Item {
        anchors { top: rule.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        clip: true

        SlidPage {
            at: 0
            shown: view.opened ? 1 : 0
            ScrollArea {
                id: gallery
                anchors.fill: parent
                Loader { width: gallery.width; sourceComponent: layout.text === "list" ? list : grid }
            }
        }
        SlidPage {
            at: 1
            shown: view.opened ? 1 : 0
            Repeater { // a page of its own for each start
                model: view.last ? [view.last] : []
                delegate: CapabilityPage {
                    required property var modelData
                    anchors.fill: parent
                    request: ready.wanted(modelData)
                    onStarted: ready.begin(request, view.folder, view.workspace)
                }
            }
        }
    }

    KeyAnswer { key: Qt.Key_Escape; enabled: view.opened !== undefined; onPressed: view.opened = undefined } // before the button that closes the page

    Component {
        id: list
        Column {
            topPadding: 6
            bottomPadding: 6
            Repeater {
                model: ready.offered
                delegate: CapabilityRow { required property var modelData; width: gallery.width; capability: modelData; onClicked: view.open(capability) }
            }
        }
    }
    Component {
        id: grid
        Grid {
            id: cards
            readonly property real room: gallery.width - 36
            readonly property real side: Math.min(320, (room - (columns - 1) * 16) / columns)
            padding: 18
            columnSpacing: 16
            rowSpacing: 16
            columns: Math.max(1, Math.floor((room + 16) / 236))
            Repeater {
                model: ready.offered
                delegate: CapabilityCard { required property var modelData; width: cards.side; capability: modelData; onClicked: view.open(capability) }
            }
        }
    }
}
