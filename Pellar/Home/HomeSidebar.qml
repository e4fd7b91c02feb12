import QtQuick
import Pellar.Home
import Pellar.Kit
import Pellar.Made
import Pellar.Shared
import Pellar.Themes

// Beside the home page: what was made last, and what runs next.
Item {
    id: page

    required property Artifacts artifacts
    property var closed: [] // the titles of the folded parts
    property date now: new Date()

    signal asked(var summon)
    signal wantsSettings()

    component Part: SidebarSection {
        closed: page.closed
        onFolded: titles => page.closed = titles
    }

    function refresh() { artifacts.refresh() }
    onArtifactsChanged: Qt.callLater(refresh)
    Component.onCompleted: Qt.callLater(refresh)

    ArtifactsShown { id: recent; artifacts: page.artifacts; most: 6 }
    ComingRoutines { id: coming; now: page.now }
    Timer { interval: 30000; repeat: true; triggeredOnStart: true; running: page.visible; onTriggered: page.now = new Date() }

    SidebarSurface {
        id: card
        anchors { fill: parent; bottomMargin: foot.height + 8 }

        SubtabStrip {
            id: strip
            y: 8
            width: parent.width
            leading: 10
            groundAbove: 8
            groundCorner: card.radius
            isDeep: true
            tabs: ["Latest"]
            selection: "Latest"
        }
        SidebarList {
            anchors { fill: parent; topMargin: strip.y + strip.height }

            Part {
                title: "Recent Files"
                RowColumn {
                    Repeater {
                        id: files
                        model: recent.rows
                        delegate: ArtifactItemRow { now: page.now; revision: page.artifacts.readings; onClicked: page.asked(Summons.made(row.id)) }
                    }
                    SidebarNote { visible: files.count === 0 && page.artifacts.isRead; text: "Pictures, clips, sound and creations made in this workspace are listed here." }
                }
            }
            Part {
                title: "Upcoming Routines"
                RowColumn {
                    Repeater {
                        model: coming.items
                        delegate: SidebarItemRow {
                            required property var modelData
                            text: modelData.name
                            detail: modelData.detail
                            help: modelData.name
                            isButton: true
                            onClicked: page.asked(Summons.routines())
                            SidebarSymbol { anchors.centerIn: parent; name: "clock.arrow.circlepath" }
                        }
                    }
                    SidebarNote { visible: coming.items.length === 0; text: "No routines are due." }
                }
            }
        }
    }
    HomeFoot {
        id: foot
        anchors.bottom: parent.bottom
        version: About.version
        build: About.build
        versionAndBuild: About.versionAndBuild
        machine: About.machine
        onClicked: page.wantsSettings()
    }
}
