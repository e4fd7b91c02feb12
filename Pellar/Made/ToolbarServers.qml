import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// What this computer serves, to start, stop and look at.
Item {
    id: panel

    required property string page
    required property Sites sites
    property bool isShown // what runs is looked up by the window, what there is only here

    onIsShownChanged: if (isShown) sites.refresh()
    onSitesChanged: if (isShown) sites.refresh()
    Component.onCompleted: if (isShown) sites.refresh()

    Notice {
        anchors.fill: parent
        visible: panel.page === "Remote Servers"
        symbol: "network"
        title: "Remote Servers"
        words: "Servers elsewhere that run your websites and web apps will be listed here."
    }
    Item {
        id: local
        readonly property bool isEmpty: panel.sites.sites.length === 0 && panel.sites.others.length === 0
        anchors.fill: parent
        visible: panel.page !== "Remote Servers"

        PanelHeading {
            id: heading
            symbol: "globe"
            title: "Websites & Web Apps"
            Words { text: panel.sites.serversRunning + " running"; font.pixelSize: Theme.caption; color: Theme.secondary }
        }
        ScrollArea {
            anchors { top: heading.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
            visible: !local.isEmpty
            RowColumn {
                x: 16
                width: parent.width - 32
                topPadding: 14
                bottomPadding: 14
                spacing: 6
                Repeater {
                    model: panel.sites.rows
                    delegate: SiteRow {
                        required property var row
                        title: row.creation.title
                        detail: row.kind + (row.project === "" ? "" : " · " + row.project) + " · "
                            + (row.isStarting ? row.isProgram ? "Building and starting…" : "Starting…" : row.isRunning ? row.place : "Not running")
                        isRunning: row.isRunning
                        isStarting: row.isStarting
                        trouble: row.trouble
                        onStart: panel.sites.start(row.id)
                        onStop: panel.sites.stop(row.id)
                        onOpen: panel.sites.browse(row.id)
                    }
                }
                Words {
                    width: parent.width
                    visible: panel.sites.others.length > 0
                    leftPadding: 2
                    topPadding: panel.sites.sites.length > 0 ? 8 : 0
                    text: panel.sites.servesMore ? "Also running" : "Running for another workspace"
                    font.pixelSize: Theme.caption
                    color: Theme.secondary
                }
                Repeater {
                    model: panel.sites.otherRows
                    delegate: SiteRow {
                        required property var row
                        readonly property string address: panel.sites.address(row)
                        title: row.summary
                        detail: panel.sites.place(row)
                        isRunning: true
                        isOther: true
                        onStop: panel.sites.stopOther(row)
                        onOpen: if (address !== "") Links.open(address)
                    }
                }
            }
        }
        Notice {
            anchors.fill: parent
            visible: local.isEmpty && panel.sites.isRead
            symbol: "server.rack"
            title: "No Websites or Web Apps"
            words: "One made in this workspace is listed here, to start, stop, or open in the browser."
        }
        Spinner { anchors.centerIn: parent; visible: local.isEmpty && !panel.sites.isRead; Accessible.name: "Reading what there is" }
    }
}
