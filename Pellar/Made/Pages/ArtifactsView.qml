import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Made
import Pellar.Shared
import Pellar.Themes

// A shelf of made things, and the page of the one that is opened.
Item {
    id: view

    required property Artifacts artifacts // of the shown workspace
    required property Sites sites
    required property int shelf
    property string title
    property string symbol
    property string opening // the ID of one that is to be opened, as soon as it is known
    property bool isShown: true
    property int kind: -1 // all
    property int age: MadeAge.NewToOld
    property date now: new Date()

    signal asked(var summon)
    signal tookOpening()
    signal closed()

    function refresh() {
        if (!isShown)
            return
        artifacts.refresh()
        sites.refresh()
    }

    onShelfChanged: {
        kind = -1
        page.leave()
        items.toStart()
        Qt.callLater(refresh)
    }
    onArtifactsChanged: Qt.callLater(refresh)
    onIsShownChanged: Qt.callLater(refresh)
    Component.onCompleted: Qt.callLater(refresh)

    OpenedArtifact { id: page; artifacts: view.artifacts; wanted: view.opening; onTaken: view.tookOpening() }
    Timer { interval: 30000; repeat: true; triggeredOnStart: true; running: view.isShown; onTriggered: view.now = new Date() }
    PreferenceText { id: layout; key: "artifactsLayout" }
    ArtifactsShown { id: shown; artifacts: view.artifacts; shelf: view.shelf; kind: view.kind; age: view.age }

    Item {
        id: header
        width: parent.width
        height: 43
        Row {
            anchors { left: parent.left; leftMargin: page.isOpen ? 12 : 18; verticalCenter: parent.verticalCenter }
            spacing: 8
            PanelIconButton {
                visible: page.isOpen
                symbol: "chevron.left"
                help: "Back to " + view.title
                onClicked: page.close()
            }
            Symbol { anchors.verticalCenter: parent.verticalCenter; visible: !page.isOpen; name: view.symbol; size: 14; weight: Font.DemiBold }
            Words {
                anchors.verticalCenter: parent.verticalCenter
                width: Math.min(implicitWidth, header.width - 120)
                text: page.isOpen ? page.thing.title : view.title
                font { pixelSize: 14; weight: Font.DemiBold }
            }
            Words {
                anchors.verticalCenter: parent.verticalCenter
                visible: !page.isOpen && view.artifacts.isRead
                text: items.count
                font.pixelSize: 12
                color: Theme.secondary
            }
        }
        Row {
            anchors { right: parent.right; rightMargin: 13; verticalCenter: parent.verticalCenter }
            spacing: 8
            Row {
                spacing: 8
                visible: !page.isOpen
                Chooser {
                    readonly property var kinds: ArtifactShelves.kinds(view.shelf)
                    visible: kinds.length > 0
                    name: "Kind"
                    options: [-1].concat(kinds)
                    title: kind => kind < 0 ? "All" : ArtifactShelves.label(kind)
                    chosen: view.kind
                    listWidth: 170
                    isCompact: true
                    onChose: kind => view.kind = kind
                }
                Chooser {
                    name: "Order"
                    options: [MadeAge.NewToOld, MadeAge.OldToNew]
                    title: age => age === MadeAge.NewToOld ? "New to Old" : "Old to New"
                    chosen: view.age
                    listWidth: 130
                    isCompact: true
                    onChose: age => view.age = age
                }
                PillSwitch {
                    name: "Layout"
                    options: ["grid", "list"]
                    symbol: option => option === "grid" ? "square.grid.2x2" : "list.bullet"
                    title: option => option === "grid" ? "Grid" : "List"
                    chosen: layout.text === "list" ? "list" : "grid"
                    onChose: option => layout.text = option
                }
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
            shown: page.isOpen ? 1 : 0
            GridView { // only the things near the view exist
                id: items
                readonly property bool isList: layout.text === "list"
                readonly property int across: isList ? 1 : Math.max(1, Math.floor(width / 184))
                function toStart() { contentY = originY - topMargin }
                anchors { fill: parent; leftMargin: isList ? 0 : 11; rightMargin: anchors.leftMargin }
                topMargin: isList ? 6 : 11
                bottomMargin: topMargin
                cellWidth: Math.floor(width / across)
                cellHeight: isList ? 53 : Math.min(240, cellWidth - 14) * 3 / 4 + 61
                boundsBehavior: Flickable.StopAtBounds
                model: shown.rows
                T.ScrollBar.vertical: ScrollBar { parent: items.parent; anchors { right: parent.right; top: parent.top; bottom: parent.bottom } }
                FingerDrag { }
                RowKeys { view: items }
                delegate: Item {
                    id: cell
                    required property var row
                    readonly property var site: view.sites.sites, view.sites.site(row.id)
                    width: items.cellWidth
                    height: items.cellHeight
                    Loader {
                        x: items.isList ? 0 : 7
                        y: x
                        width: items.isList ? parent.width : Math.min(240, parent.width - 14)
                        sourceComponent: items.isList ? line : tile
                    }
                    Rectangle { x: 76; y: 52; width: parent.width - x; height: 1; visible: items.isList; color: Theme.primary(0.14) }
                    Component {
                        id: tile
                        ArtifactTile {
                            artifact: cell.row
                            site: cell.site
                            now: view.now
                            revision: view.artifacts.readings
                            onOpened: page.open(cell.row.id)
                            onStarted: view.sites.start(cell.row.id)
                            onStopped: view.sites.stop(cell.row.id)
                            onBrowsed: view.sites.browse(cell.row.id)
                        }
                    }
                    Component {
                        id: line
                        ArtifactRow {
                            artifact: cell.row
                            site: cell.site
                            now: view.now
                            revision: view.artifacts.readings
                            onOpened: page.open(cell.row.id)
                            onStarted: view.sites.start(cell.row.id)
                            onStopped: view.sites.stop(cell.row.id)
                            onBrowsed: view.sites.browse(cell.row.id)
                        }
                    }
                }
            }
            Notice {
                anchors.fill: parent
                visible: items.count === 0 && view.artifacts.isRead
                symbol: view.symbol
                title: view.kind < 0 ? "Nothing Here Yet" : "No " + ArtifactShelves.label(view.kind)
                words: ArtifactShelves.nothing(view.shelf)
            }
        }
        SlidPage {
            at: 1
            shown: page.isOpen ? 1 : 0
            Repeater {
                model: page.id === "" ? [] : [page.id]
                delegate: ArtifactPage {
                    anchors.fill: parent
                    artifact: page.thing
                    artifacts: view.artifacts
                    sites: view.sites
                    now: view.now
                    onAsked: summon => view.asked(summon)
                }
            }
        }
    }
    KeyAnswer { key: Qt.Key_Escape; enabled: page.isOpen; onPressed: page.close() } // before the button that closes the shelf
}
