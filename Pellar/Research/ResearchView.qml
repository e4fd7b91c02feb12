import QtQuick
import Pellar.Kit
import Pellar.Library
import Pellar.Research
import Pellar.Shared

// The research window of a workspace. On the left stand its knowledge bundles, or its research; beside them the one that is chosen.
WindowFrame {
    id: view

    required property ResearchRoom room
    readonly property KnowledgeLibrary library: room.toolbox.knowledge
    readonly property BundleReader reader: room.toolbox.bundle
    readonly property bool isKnowledge: room.tab === ResearchRoom.Knowledge
    readonly property bool isActive: Window.active

    activeChats: room.activeChats
    onIsActiveChanged: if (isActive) library.refresh()
    onIsKnowledgeChanged: if (isKnowledge) library.refresh()
    Component.onCompleted: library.refresh()
    Timer {
        interval: 2000
        repeat: true
        triggeredOnStart: true
        running: view.isSeen && !view.isKnowledge
        onTriggered: view.room.desk.refresh()
    }

    SidebarSurface {
        id: column
        width: 290
        height: parent.height

        IconTabs {
            id: strip
            width: parent.width
            groundCorner: column.radius
            showsNames: true
            tabs: [ResearchRoom.Knowledge, ResearchRoom.Research]
            symbol: tab => tab === ResearchRoom.Knowledge ? "books.vertical.fill" : "doc.text.magnifyingglass"
            name: tab => tab === ResearchRoom.Knowledge ? "Knowledge" : "Research"
            chosen: view.room.tab
            onChose: tab => view.room.tab = tab
        }
        Item {
            anchors { top: strip.bottom; bottom: parent.bottom; bottomMargin: 1 }
            width: parent.width
            Resident {
                isShown: view.isKnowledge
                BundleDirectory {
                    anchors.fill: parent
                    bundles: view.library.bundles
                    chosen: view.reader ? view.reader.bundle.key : ""
                    onChose: bundle => view.room.toolbox.open(bundle)
                }
            }
            Resident { isShown: !view.isKnowledge; ResearchList { anchors.fill: parent; desk: view.room.desk } }
        }
    }
    Item {
        anchors { left: column.right; leftMargin: 10; right: parent.right }
        height: parent.height

        Resident {
            isShown: view.isKnowledge
            SidebarSurface {
                anchors.fill: parent
                Loader {
                    anchors.fill: parent
                    active: view.reader !== null
                    sourceComponent: BundleView { reader: view.reader; canClose: true; onClosed: view.room.toolbox.closeBundle() }
                }
                Notice {
                    readonly property bool hasSome: view.library.bundles.length > 0
                    anchors.fill: parent
                    visible: view.reader === null && view.library.isRead
                    symbol: "books.vertical"
                    title: hasSome ? "Knowledge" : "No Knowledge Bundles Yet"
                    words: hasSome
                        ? "The workspace's knowledge bundles are listed at the left. Choose one to read and go through it."
                        : "What's researched in this workspace is kept here as knowledge bundles: collections of documents on a subject, which agents search and read when their work calls for it. Begin one under Research."
                }
            }
        }
        Resident {
            isShown: !view.isKnowledge
            ResearchPane { anchors.fill: parent; desk: view.room.desk; onBundleWanted: key => view.room.open(key) }
        }
    }
}
