import QtQuick
import QtQuick.Templates as T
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
        pages.itemAt(0).takeKeyboard()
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
            GridView {
                id: gallery
                readonly property bool isList: layout.text === "list"
                readonly property int across: isList ? 1 : Math.max(1, Math.floor(width / 236))
                anchors { fill: parent; leftMargin: isList ? 0 : 10; rightMargin: anchors.leftMargin }
                topMargin: isList ? 6 : 10
                bottomMargin: topMargin
                cellWidth: isList ? width : Math.min(336, Math.floor(width / across))
                cellHeight: isList ? 62 : Math.ceil((cellWidth - 16) / 1.5) + 86
                boundsBehavior: Flickable.StopAtBounds
                model: ready.offered
                T.ScrollBar.vertical: ScrollBar { parent: gallery.parent; anchors { right: parent.right; top: parent.top; bottom: parent.bottom } }
                FingerDrag { }
                RowKeys { view: gallery }
                delegate: Item {
                    id: cell
                    required property var modelData
                    width: gallery.cellWidth
                    height: gallery.cellHeight
                    Loader {
                        x: gallery.isList ? 0 : 8
                        y: x
                        width: parent.width - 2 * x
                        sourceComponent: gallery.isList ? row : card
                    }
                    Component { id: row; CapabilityRow { capability: cell.modelData; onClicked: view.open(capability) } }
                    Component { id: card; CapabilityCard { capability: cell.modelData; onClicked: view.open(capability) } }
                }
            }
        }
        SlidPage {
            at: 1
            shown: view.opened ? 1 : 0
            Repeater { // a page of its own for each start
                id: pages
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
}
