import QtQuick
import Pellar.AIs
import Pellar.Account
import Pellar.Activity
import Pellar.Chief
import Pellar.Inbox
import Pellar.Kit
import Pellar.Made
import Pellar.Settings
import Pellar.Themes
import Pellar.Window

// Hangs the card with the open panel below the toolbar, and keeps the keyboard in it.
Item {
    id: host

    required property WorkspaceState window
    required property Navigation navigation
    required property WorkspaceToolbar toolbar
    required property Item covered // what lies below the card
    readonly property int chosen: window.panel
    readonly property bool isOpen: chosen !== ToolbarPanel.None
    property int shown: ToolbarPanel.None // stays until the card has gone
    property real way: isOpen ? 1 : 0

    signal answered() // something that was asked for in a panel, which has closed

    function answer(summon: var) {
        navigation.answer(summon)
        if (!isOpen)
            answered()
    }

    onChosenChanged: if (chosen !== ToolbarPanel.None) shown = chosen
    onWayChanged: if (way === 0) shown = ToolbarPanel.None
    Behavior on way { Fade { response: Motion.isReduced ? 0 : Motion.panel } }

    Shortcut { sequence: "Ctrl+Shift+T"; enabled: host.chosen === ToolbarPanel.Settings; onActivated: host.window.pages.toggleTesting() }

    MouseArea { // a click beside the card
        anchors.fill: parent
        enabled: host.isOpen
        acceptedButtons: Qt.AllButtons
        hoverEnabled: true
        onClicked: host.window.panel = ToolbarPanel.None
        onWheel: wheel => wheel.accepted = true
    }
    KeyboardFence { isOn: host.isOpen; covered: host.covered; onStrayed: hung.forceActiveFocus() }
    Loader {
        id: hung
        anchors { top: parent.top; horizontalCenter: parent.horizontalCenter }
        property Item before // has the keyboard again afterwards, as it had it
        property int reason
        active: host.shown !== ToolbarPanel.None && host.width > 48 && host.height > 11
        enabled: host.isOpen
        Accessible.role: Accessible.Dialog
        Accessible.name: ToolbarPanels.title(host.shown)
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
        sourceComponent: ToolbarCard {
            width: Math.min(host.width - 48, 660)
            height: Math.min(host.height, hasTabs ? 520 : 620)
            Behavior on height { Spring { response: Motion.panel } }
            window: host.window
            shown: host.shown
            pointerOffset: host.toolbar.offset(host.shown) // both have the same middle
            contents: ({
                [ToolbarPanel.Pellar]: chief,
                [ToolbarPanel.Activity]: activity,
                [ToolbarPanel.Inbox]: inbox,
                [ToolbarPanel.Models]: models,
                [ToolbarPanel.Finances]: finances,
                [ToolbarPanel.Servers]: servers,
                [ToolbarPanel.Settings]: settings
            })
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
            modelRevision: CloudAccount.modelRevision
            places: host.navigation.listings
            onAsked: summon => host.answer(summon)
            onWanted: kind => host.navigation.list(kind)
        }
    }
    Component {
        id: activity
        ToolbarActivity {
            page: parent.page
            isShown: parent.isShown
            chats: host.window.activeChats
            onAsked: summon => host.answer(summon)
        }
    }
    Component {
        id: inbox
        ToolbarInbox { page: parent.page; isShown: parent.isShown; inbox: host.window.inbox; onAsked: summon => host.answer(summon) }
    }
    Component {
        id: models
        ToolbarModels {
            page: parent.page
            isShown: parent.isShown
            roster: host.window.personnel.agents
            onTurned: page => host.window.pages.turn(ToolbarPanel.Models, page)
        }
    }
    Component { id: finances; ToolbarFinances { } }
    Component { id: servers; ToolbarServers { page: parent.page; isShown: parent.isShown; sites: host.window.sites } }
    Component { id: settings; ToolbarSettings { page: parent.page; workspace: host.window.workspaces.current } }
}
