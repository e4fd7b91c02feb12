import QtQuick
import Pellar.Chief
import Pellar.Shared
import Pellar.Themes
import Pellar.Window

// What goes on in the workspace and what waits for the user, and the panels in which that can be dealt with.
Item {
    id: toolbar

    required property WorkspaceState window
    readonly property alias counts: counts
    readonly property bool isTight: width < 520 // symbols then stand alone

    // What a panel hangs from: how far the middle of its control is to the right of the toolbar's.
    function offset(panel: int): real {
        let control = panel === ToolbarPanel.Pellar ? chief : panel === ToolbarPanel.Models ? models : talk.control(panel) || place.control(panel)
        if (!control)
            return 0
        let offset = (control.width - toolbar.width) / 2
        for (; control !== toolbar; control = control.parent)
            offset += control.x
        return offset
    }
    function toggle(panel: int) {
        window.panel = window.panel === panel ? ToolbarPanel.None : panel
    }

    implicitHeight: 30

    ToolbarCounts { id: counts; window: toolbar.window }
    PreferenceFlag {
        id: finances
        key: "showsFinancesButton"
        onChanged: if (!isOn && toolbar.window.panel === ToolbarPanel.Finances) toolbar.window.panel = ToolbarPanel.None
    }

    Row {
        anchors.horizontalCenter: parent.horizontalCenter
        spacing: 8

        ToolbarPill {
            id: home
            isRound: true
            isLit: toolbar.window.isHome
            help: toolbar.window.canGoBack ? "Back to where you were" : "Home"
            onClicked: toolbar.window.goHome()
            Symbol { name: "pellar"; size: 15; color: home.ink }
        }
        ToolbarPill {
            id: chief
            isRound: true
            isLit: toolbar.window.panel === ToolbarPanel.Pellar
            help: "Pellar · Chief of Staff" + (counts.hasTakenOver ? " · has taken over" : "")
            onClicked: toolbar.toggle(ToolbarPanel.Pellar)
            PellarFace {
                width: 30
                height: 30
                ink: counts.hasTakenOver ? Theme.accent : Theme.primary(0.9)
                isComposed: chief.isLit
                isBusy: counts.working > 0
                isStill: Motion.isReduced
            }
            Rectangle {
                parent: chief
                anchors.fill: parent
                radius: 15
                color: "transparent"
                border { width: 1.5; color: Theme.accent }
                opacity: counts.hasTakenOver ? 1 : 0
                Behavior on opacity { Fade { response: Motion.small } }
            }
        }
        ToolbarGroup {
            id: talk
            panels: [ToolbarPanel.Activity, ToolbarPanel.Inbox]
            lit: toolbar.window.panel
            onChose: panel => toolbar.toggle(panel)
            spoken: panel => panel === ToolbarPanel.Inbox ? Wording.counted(counts.awaiting, "question") + " waiting"
                                                          : Wording.counted(counts.activeChats, "active chat")
            label: Row {
                readonly property bool isInbox: parent.panel === ToolbarPanel.Inbox
                readonly property int count: isInbox ? counts.awaiting : counts.activeChats
                leftPadding: 12
                rightPadding: 12
                spacing: 7
                Words { visible: !symbol.visible; anchors.verticalCenter: parent.verticalCenter; text: "Activity"; font.weight: Font.Medium; color: parent.parent.ink }
                Symbol {
                    id: symbol
                    visible: parent.isInbox || toolbar.isTight
                    anchors.verticalCenter: parent.verticalCenter
                    name: parent.isInbox ? "tray.full" : "person.2.fill"
                    weight: Font.Medium
                    color: parent.parent.ink
                }
                ToolbarBadge {
                    anchors.verticalCenter: parent.verticalCenter
                    count: parent.count
                    color: count > 0 ? Theme.accent : Qt.alpha(Theme.ink, 0.31)
                }
            }
        }
        ToolbarPill {
            id: models
            isLit: toolbar.window.panel === ToolbarPanel.Models
            help: "AI Models" + (counts.keysInTrouble > 0 ? " · " + counts.keyTrouble : "")
            onClicked: toolbar.toggle(ToolbarPanel.Models)
            Symbol { anchors.verticalCenter: parent.verticalCenter; name: "memorychip"; weight: Font.Medium; color: models.ink }
            Words { visible: !toolbar.isTight; anchors.verticalCenter: parent.verticalCenter; text: "AIs"; font.weight: Font.Medium; color: models.ink }
            ToolbarBadge {
                anchors.verticalCenter: parent.verticalCenter
                visible: scale > 0
                scale: counts.keysInTrouble > 0 ? 1 : 0
                count: counts.keysInTrouble
                color: Qt.rgba(0.9, 0.26, 0.24, 1)
                Behavior on scale { Spring { response: Motion.small } }
            }
        }
        ToolbarGroup {
            id: place
            panels: (finances.isOn ? [ToolbarPanel.Finances] : []).concat(ToolbarPanel.Servers, ToolbarPanel.Settings)
            lit: toolbar.window.panel
            onChose: panel => toolbar.toggle(panel)
            spoken: panel => panel === ToolbarPanel.Servers && counts.serversRunning > 0 ? counts.serversRunning + " running" : ""
            label: Item {
                implicitWidth: 38
                Symbol { anchors.centerIn: parent; name: ToolbarPanels.symbol(parent.parent.panel); weight: Font.Medium; color: parent.parent.ink }
                ToolbarBadge {
                    anchors { right: parent.right; rightMargin: 2; top: parent.top; topMargin: -7 }
                    isSmall: true
                    visible: parent.parent.panel === ToolbarPanel.Servers && scale > 0
                    scale: counts.serversRunning > 0 ? 1 : 0
                    count: counts.serversRunning
                    color: Qt.rgba(0.16, 0.66, 0.36, 1)
                    Behavior on scale { Spring { response: Motion.small } }
                }
            }
        }
        ToolbarPill {
            id: expand
            isRound: true
            help: toolbar.window.isExpanded ? "Show the sidebars and the dock" : "Hide the sidebars and the dock"
            onClicked: toolbar.window.toggleExpanded()
            Symbol {
                name: toolbar.window.isExpanded ? "arrow.down.right.and.arrow.up.left" : "arrow.up.left.and.arrow.down.right"
                size: 11
                weight: Font.DemiBold
                color: expand.ink
            }
        }
    }
}
