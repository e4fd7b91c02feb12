import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Made
import Pellar.MenuBar
import Pellar.Shared
import Pellar.Themes
import Pellar.Window

// The workspace at a glance: its windows, what waits for the user, and what was used and made last.
ScrollArea {
    id: page

    required property PanelState models
    required property date now
    property int revision // another value looks whether the files have changed

    signal dismissed()
    signal asked(var summon)
    signal mainWanted()

    function refresh() {
        models.activeChats.refresh()
        models.artifacts.refresh()
    }

    ArtifactsShown { id: made; artifacts: page.models.artifacts; most: 3 }

    Column {
        x: 12
        width: parent.width - 24
        topPadding: 12
        bottomPadding: 12
        spacing: 14

        Row {
            width: parent.width
            PanelWindowTile {
                width: parent.width / (others.count + 1)
                text: "Pellar"
                symbol: "macwindow"
                fill: Theme.ramp(Theme.purple, Theme.indigo)
                onClicked: page.mainWanted()
            }
            Repeater {
                id: others
                model: DockItems.all
                delegate: PanelWindowTile {
                    required property var modelData
                    width: parent.width / (others.count + 1)
                    text: modelData.name
                    symbol: modelData.symbol
                    fill: Theme.ramp(modelData.top, modelData.bottom)
                    onClicked: {
                        page.dismissed()
                        modelData.open()
                    }
                }
            }
        }
        SidebarItemRow {
            visible: page.models.inbox.count > 0
            text: page.models.inbox.count + " waiting on you"
            detail: "Open the Inbox to answer"
            isButton: true
            onClicked: page.asked(Summons.inbox())
            SidebarSymbol { anchors.centerIn: parent; name: "hand.raised.fill" }
        }
        PanelGroup {
            title: "Active Chats"
            Repeater {
                id: active
                model: page.models.activeChats.chats
                delegate: Loader {
                    id: place
                    required property var row // an ActiveChat
                    required property int index
                    width: parent ? parent.width : 0
                    active: index < 4
                    visible: active
                    sourceComponent: SidebarItemRow {
                        text: place.row.title || place.row.with
                        detail: place.row.with + " · " + ChatText.ago(place.row.updated, page.now)
                        isButton: true
                        onClicked: page.asked(Summons.chat(place.row.place, place.row.title))
                        SidebarSymbol { anchors.centerIn: parent; name: place.row.symbol }
                    }
                }
            }
            SidebarNote { visible: active.count === 0; text: "The chats of the past hour are listed here." }
        }
        PanelGroup {
            title: "Recent Files"
            Repeater {
                id: latest
                model: made.rows
                delegate: ArtifactItemRow { now: page.now; revision: page.revision; onClicked: page.asked(Summons.made(row.id)) }
            }
            SidebarNote { visible: latest.count === 0; text: "What's made in the workspace is listed here." }
        }
    }
}
