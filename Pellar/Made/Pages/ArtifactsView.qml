import QtQuick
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
    property string opened // an ID
    property string last // of the one whose page is kept
    property date now: new Date()

    signal asked(var summon)
    signal tookOpening()
    signal closed()

    function open(id: string) {
        last = id
        opened = id
    }
    function take() {
        if (opening === "" || artifacts.item(opening) === undefined)
            return
        open(opening)
        tookOpening()
    }
    function leave() {
        opened = ""
        last = ""
    }

    onShelfChanged: {
        kind = -1
        leave()
        take()
    }
    onArtifactsChanged: {
        leave()
        if (isShown)
            artifacts.refresh()
    }
    onOpeningChanged: take()
    onIsShownChanged: if (isShown) { artifacts.refresh(); sites.refresh() }
    Component.onCompleted: if (isShown) { artifacts.refresh(); sites.refresh() }

    Connections { target: view.artifacts; function onItemsChanged() { view.take() } }
    Timer { interval: 30000; repeat: true; running: view.isShown; onTriggered: view.now = new Date() }
    PreferenceText { id: layout; key: "artifactsLayout" }
    ArtifactsShown { id: shown; artifacts: view.artifacts; shelf: view.shelf; kind: view.kind; age: view.age }

    Item {
        id: header
        width: parent.width
        height: 43
        Row {
            anchors { left: parent.left; leftMargin: view.opened !== "" ? 12 : 18; verticalCenter: parent.verticalCenter }
            spacing: 8
            PanelIconButton {
                visible: view.opened !== ""
                symbol: "chevron.left"
                help: "Back to " + view.title
                onClicked: view.opened = ""
                KeyAnswer { key: Qt.Key_Escape; onPressed: view.opened = "" }
            }
            Symbol { anchors.verticalCenter: parent.verticalCenter; visible: view.opened === ""; name: view.symbol; size: 14; weight: Font.DemiBold }
            Words {
                anchors.verticalCenter: parent.verticalCenter
                width: Math.min(implicitWidth, header.width - 120)
                text: view.opened !== "" && page.item ? page.item.artifact.title : view.title
                font { pixelSize: 14; weight: Font.DemiBold }
            }
            Words {
                anchors.verticalCenter: parent.verticalCenter
                visible: view.opened === "" && view.artifacts.isRead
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
                visible: view.opened === ""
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
            shown: view.opened !== "" ? 1 : 0
            GridView { // only the things near the view exist
                id: items
                readonly property bool isList: layout.text === "list"
                readonly property int across: isList ? 1 : Math.max(1, Math.floor((width + 14) / 184))
                anchors { fill: parent; margins: isList ? 0 : 11 }
                cellWidth: Math.floor(width / across)
                cellHeight: isList ? 62 : (cellWidth - 14) * 3 / 4 + 96
                boundsBehavior: Flickable.StopAtBounds
                model: shown.rows
                delegate: Item {
                    id: cell
                    required property var row
                    readonly property var site: view.sites.sites, view.sites.site(row.id)
                    width: items.cellWidth
                    height: items.cellHeight
                    Loader {
                        anchors { fill: parent; margins: items.isList ? 0 : 7 }
                        sourceComponent: items.isList ? line : tile
                    }
                    Component {
                        id: tile
                        ArtifactTile {
                            artifact: cell.row
                            site: cell.site
                            now: view.now
                            onOpened: view.open(cell.row.id)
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
                            onOpened: view.open(cell.row.id)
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
            shown: view.opened !== "" ? 1 : 0
            Loader {
                id: page
                property var artifact
                readonly property var known: view.last === "" ? undefined : (view.artifacts.items, view.artifacts.item(view.last))
                Binding on artifact { when: page.known !== undefined; value: page.known; restoreMode: Binding.RestoreNone }
                anchors.fill: parent
                active: view.last !== "" && artifact !== undefined
                sourceComponent: ArtifactPage {
                    artifact: page.artifact
                    sites: view.sites
                    site: view.sites.sites, view.sites.site(artifact.id)
                    onAsked: summon => view.asked(summon)
                }
            }
        }
    }
}
