import QtQuick
import Pellar.AIs
import Pellar.Activity
import Pellar.Chief
import Pellar.Inbox
import Pellar.Kit
import Pellar.Made
import Pellar.Settings
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes
import Pellar.Window

// The card that hangs below the toolbar, and points at the control that opened it. It keeps the page of each panel. A panel is made
// when it is first shown, and stays as long as the card is open.
Item {
    id: host

    required property WorkspaceState window
    required property WorkspaceToolbar toolbar
    required property Item covered // what lies below the card
    readonly property int chosen: window.panel
    property int shown: ToolbarPanel.None // stays until the card has gone
    property real way: chosen === ToolbarPanel.None ? 0 : 1
    property var pages: ({}) // the title of the one that a panel shows, by the panel
    property bool showsTesting
    // Each reads `page` and `isShown` of the place that it is put into.
    readonly property var panels: ({
        [ToolbarPanel.Pellar]: chief,
        [ToolbarPanel.Activity]: activity,
        [ToolbarPanel.Inbox]: inbox,
        [ToolbarPanel.Models]: models,
        [ToolbarPanel.Finances]: finances,
        [ToolbarPanel.Servers]: servers,
        [ToolbarPanel.Settings]: settings
    })
    readonly property var offered: Object.keys(panels).map(Number)

    signal asked(var summon)

    function page(panel: int): string {
        return pages[panel] || tabs(panel)[0] || ""
    }
    function turn(panel: int, page: string) {
        pages = Object.assign({}, pages, { [panel]: page })
    }
    function open(panel: int, page: string) {
        turn(panel, page)
        window.panel = panel
    }
    // Where the panel of the Chief of Staff leads.
    readonly property var panelPlaces: ({
        archive: [ToolbarPanel.Inbox, "Archive"],
        waiting: [ToolbarPanel.Inbox, "Awaiting"],
        activeChats: [ToolbarPanel.Activity, "Active"],
        routines: [ToolbarPanel.Activity, "Routines"],
        servers: [ToolbarPanel.Servers, "Local Servers"]
    })
    readonly property var staffPages: ({ agents: Personnel.Agents, teams: Personnel.Teams, humans: Personnel.Humans })
    readonly property var places: Object.keys(panelPlaces).filter(place => offered.includes(panelPlaces[place][0]))
        .concat(Object.keys(staffPages), "projects")
    function go(place: string) {
        if (panelPlaces[place]) {
            open(...panelPlaces[place])
            return
        }
        window.panel = ToolbarPanel.None
        if (place in staffPages)
            window.personnel.page = staffPages[place]
        window.area = place === "projects" ? SidebarArea.Projects : SidebarArea.Personnel
    }
    function tabs(panel: int): var {
        switch (panel) {
        case ToolbarPanel.Activity: return ["Active", "Routines"]
        case ToolbarPanel.Inbox: return ["Awaiting", "Archive"]
        case ToolbarPanel.Models: return ["My AIs", "Remote AIs"].concat(local.isOn ? ["Local AIs"] : [])
        case ToolbarPanel.Finances: return ["Token Usage"]
        case ToolbarPanel.Servers: return ["Local Servers"].concat(remote.isOn ? ["Remote Servers"] : [])
        case ToolbarPanel.Settings: return ["General", "Appearance", "Permissions"].concat(showsTesting ? ["Testing"] : [])
        }
        return []
    }

    onChosenChanged: {
        if (chosen !== ToolbarPanel.None)
            shown = chosen
        if (chosen !== ToolbarPanel.Settings && showsTesting) {
            showsTesting = false
            if (page(ToolbarPanel.Settings) === "Testing")
                turn(ToolbarPanel.Settings, "General")
        }
        if (chosen === ToolbarPanel.Models && toolbar.counts.keysInTrouble > 0)
            turn(ToolbarPanel.Models, "Remote AIs")
    }
    onWayChanged: if (way === 0) shown = ToolbarPanel.None
    Behavior on way { Fade { response: Motion.isReduced ? 0 : Motion.panel } }

    PreferenceFlag { id: local; key: "showsLocalModels"; onChanged: if (!isOn && host.page(ToolbarPanel.Models) === "Local AIs") host.turn(ToolbarPanel.Models, "My AIs") }
    PreferenceFlag { id: remote; key: "showsRemoteServers"; onChanged: if (!isOn) host.turn(ToolbarPanel.Servers, "Local Servers") }
    Connections {
        target: host.window
        function onPageWanted(panel, page) { if (host.tabs(panel).includes(page)) host.turn(panel, page) }
    }
    Shortcut {
        sequence: "Ctrl+Shift+T"
        enabled: host.chosen === ToolbarPanel.Settings
        onActivated: {
            host.showsTesting = !host.showsTesting
            host.turn(ToolbarPanel.Settings, host.showsTesting ? "Testing" : "General")
        }
    }

    MouseArea { // a click beside the card
        anchors.fill: parent
        enabled: host.chosen !== ToolbarPanel.None
        acceptedButtons: Qt.AllButtons
        onClicked: host.window.panel = ToolbarPanel.None
        onWheel: wheel => wheel.accepted = true
    }
    KeyboardFence { isOn: host.chosen !== ToolbarPanel.None; covered: host.covered; onStrayed: hung.forceActiveFocus() }
    Loader {
        id: hung
        anchors { top: parent.top; horizontalCenter: parent.horizontalCenter }
        property Item before // has the keyboard again afterwards, as it had it
        property int reason
        active: host.shown !== ToolbarPanel.None && host.width > 48 && host.height > 11
        enabled: host.chosen !== ToolbarPanel.None
        onEnabledChanged: {
            if (enabled) {
                before = host.Window.activeFocusItem
                reason = before?.focusReason ?? Qt.OtherFocusReason
                forceActiveFocus()
            } else if (before) {
                before.forceActiveFocus(reason)
            }
        }
        // The card itself has the keyboard first. Its controls pass it on among themselves.
        function pass(isForward: bool) {
            const from = activeFocus && Window.activeFocusItem !== this ? Window.activeFocusItem : isForward ? item.first : item.last
            from.nextItemInFocusChain(isForward).forceActiveFocus(isForward ? Qt.TabFocusReason : Qt.BacktabFocusReason)
        }
        Keys.onTabPressed: pass(true)
        Keys.onBacktabPressed: pass(false)
        opacity: host.way
        transform: [
            Scale { origin.x: host.width / 2; xScale: 0.98 + 0.02 * host.way; yScale: xScale },
            Translate { y: 8 * (host.way - 1) }
        ]
        sourceComponent: card
    }

    Component {
        id: activity
        ToolbarActivity {
            page: parent.page
            isShown: parent.isShown
            chats: host.window.activeChats
            onAsked: summon => host.asked(summon)
        }
    }
    Component {
        id: chief
        ToolbarPellar {
            isShown: parent.isShown
            workspace: host.window.workspaces.current
            personnel: host.window.personnel
            threads: host.window.threads
            inbox: host.window.inbox
            activeChats: host.toolbar.counts.activeChats
            serversRunning: host.toolbar.counts.serversRunning
            places: host.places
            onAsked: summon => host.asked(summon)
            onWanted: place => host.go(place)
        }
    }
    Component {
        id: inbox
        ToolbarInbox { page: parent.page; isShown: parent.isShown; inbox: host.window.inbox; onAsked: summon => host.asked(summon) }
    }
    Component {
        id: models
        ToolbarModels {
            page: parent.page
            isShown: parent.isShown
            roster: host.window.personnel.agents
            onTurned: page => host.turn(ToolbarPanel.Models, page)
        }
    }
    Component { id: finances; ToolbarFinances { } }
    Component { id: servers; ToolbarServers { page: parent.page; isShown: parent.isShown; sites: host.window.sites } }
    Component { id: settings; ToolbarSettings { page: parent.page; workspace: host.window.workspaces.current } }

    Component {
        id: card
        Item {
            id: body
            readonly property bool hasTabs: host.shown !== ToolbarPanel.Pellar
            property alias first: first
            property alias last: last
            width: Math.min(host.width - 48, 660)
            height: Math.min(host.height, hasTabs ? 520 : 620)
            Behavior on height { Spring { response: Motion.panel } }

            // The keyboard goes round between these two: what lies below the card can't be seen.
            Item {
                id: first
                activeFocusOnTab: true
                onActiveFocusChanged: if (activeFocus) last.nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)
            }
            PointedPanelShape {
                id: ground
                anchors.fill: parent
                radius: 14
                fill: Theme.glass
                line: Theme.rimLine
                shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.16 : 0.45)
                shadowRadius: 40
                shadowY: 16
                pointerOffset: host.toolbar.offset(host.shown) // both have the same middle
                Behavior on pointerOffset { Spring { response: Motion.panel } }
            }
            Item { // the point belongs to the header
                width: parent.width
                height: header.y
                clip: true
                PointedPanelShape {
                    width: parent.width
                    height: 48
                    radius: ground.radius
                    fill: Theme.heading.top
                    line: Theme.rimLine
                    pointerOffset: ground.pointerOffset
                }
            }
            MouseArea { anchors.fill: parent; acceptedButtons: Qt.AllButtons } // a click in the card stays there

            Item {
                id: header
                anchors { top: parent.top; topMargin: 11; left: parent.left; right: parent.right }
                height: 48
                Plate {
                    anchors.fill: parent
                    radius: 14
                    flatEdges: Qt.BottomEdge
                    fill: Theme.heading
                    opacity: body.hasTabs ? 0 : 1
                    Behavior on opacity { Fade { response: Motion.panel } }
                }
                Repeater {
                    model: [ToolbarPanel.Activity, ToolbarPanel.Inbox, ToolbarPanel.Models, ToolbarPanel.Finances, ToolbarPanel.Servers, ToolbarPanel.Settings]
                    delegate: Resident {
                        required property int modelData
                        isShown: host.shown === modelData
                        SubtabStrip {
                            anchors { bottom: parent.bottom; left: parent.left; right: parent.right }
                            groundAbove: 18
                            groundCorner: 14
                            tabs: host.tabs(parent.modelData)
                            selection: host.page(parent.modelData)
                            onChose: page => host.turn(parent.modelData, page)
                        }
                    }
                }
                Row {
                    x: 18
                    anchors.verticalCenter: parent.verticalCenter
                    spacing: 9
                    Symbol { anchors.verticalCenter: parent.verticalCenter; name: ToolbarPanels.symbol(host.shown); color: Qt.rgba(1, 1, 1, 0.6) }
                    Words { text: ToolbarPanels.title(host.shown); font { pixelSize: 15; weight: Font.DemiBold } color: "white" }
                }
                Row {
                    anchors { right: parent.right; rightMargin: 14; verticalCenter: parent.verticalCenter }
                    spacing: 10
                    QuitButton { visible: host.shown === ToolbarPanel.Settings }
                    PanelCloseButton { ink: "white"; ring: "white"; onClicked: host.window.panel = ToolbarPanel.None }
                }
            }
            Rectangle {
                id: line
                anchors.top: header.bottom
                width: parent.width
                height: 1
                color: Theme.primary(body.hasTabs ? 0 : 0.14)
            }
            Item {
                anchors { top: line.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
                Repeater {
                    model: host.offered
                    delegate: Resident {
                        id: place
                        required property int modelData
                        property bool wasShown
                        isShown: host.shown === modelData
                        onIsShownChanged: wasShown = true
                        Component.onCompleted: wasShown = isShown
                        Loader {
                            anchors.fill: parent
                            active: place.wasShown
                            sourceComponent: host.panels[place.modelData]
                            readonly property bool isShown: place.isShown && host.chosen !== ToolbarPanel.None
                            readonly property string page: host.page(place.modelData)
                        }
                    }
                }
            }
            Item {
                id: last
                activeFocusOnTab: true
                onActiveFocusChanged: if (activeFocus) first.nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
            }
        }
    }
}
