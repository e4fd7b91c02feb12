import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// Beside a chat: all that was made in it.
SidebarSurface {
    id: page

    required property MadeInChat made
    readonly property MadeShown shown: made.chat?.made ?? null
    readonly property var shelves: ["All", "Images", "Video", "Documents", "Music", "Miscellaneous"]
    property date now: new Date()

    Timer { interval: 30000; repeat: true; triggeredOnStart: true; running: page.visible; onTriggered: page.now = new Date() }

    SubtabStrip {
        id: strip
        y: 8
        width: parent.width
        leading: 10
        groundAbove: 8
        groundCorner: page.radius
        isDeep: true
        tabs: ["Generated"]
        title: () => page.made.count === 0 ? "Generated" : "Generated · " + page.made.count
        selection: "Generated"
    }
    Row {
        id: bar
        anchors { top: strip.bottom; topMargin: 10; left: parent.left; right: parent.right; leftMargin: 10; rightMargin: 10 }
        height: 28
        spacing: 6
        Chooser {
            width: parent.width - order.width - 6
            name: "Kind"
            options: [MadeShelf.All, MadeShelf.Images, MadeShelf.Video, MadeShelf.Documents, MadeShelf.Music, MadeShelf.Miscellaneous]
            title: shelf => page.shelves[shelf]
            chosen: page.made.shelf
            onChose: shelf => page.made.shelf = shelf
        }
        Chooser {
            id: order
            name: "Order"
            options: [MadeAge.NewToOld, MadeAge.OldToNew]
            title: age => ["New to Old", "Old to New"][age]
            chosen: page.made.age
            listWidth: 130
            isCompact: true
            onChose: age => page.made.age = age
        }
    }
    Item {
        anchors { top: bar.bottom; topMargin: 6; bottom: parent.bottom; left: parent.left; right: parent.right }

        SidebarNothing {
            anchors.verticalCenter: parent.verticalCenter
            visible: page.made.isRead && list.count === 0 && page.made.count === 0
            symbol: "photo.on.rectangle.angled"
            title: "Nothing Generated Yet"
            detail: "Pictures, video, sound and documents made in this chat are listed here."
        }
        SidebarNothing {
            anchors.verticalCenter: parent.verticalCenter
            visible: page.made.isRead && list.count === 0 && page.made.count > 0
            symbol: "line.3.horizontal.decrease"
            title: "None of This Kind"
            detail: "Nothing made in this chat is under " + page.shelves[page.made.shelf] + "."
        }
        SidebarRows {
            id: list
            anchors.fill: parent
            topMargin: 8
            bottomMargin: 12
            spacing: 12
            model: page.made.rows
            delegate: Loader {
                id: place
                required property var row // a MadeRow
                x: 14
                width: ListView.view.width - 28
                sourceComponent: row.files.length > 0 ? files : creation

                Component {
                    id: files
                    Row {
                        spacing: 10
                        Repeater {
                            model: place.row.files
                            delegate: MadeFileTile {
                                required property var modelData
                                width: (place.width - 10) / 2
                                made: modelData
                                shown: page.shown
                                now: page.now
                                isChosen: page.shown?.artifact !== undefined && page.shown.artifact.file === file.path
                            }
                        }
                    }
                }
                Component { id: creation; MadeCreationCard { width: place.width; listing: place.row.listing; shown: page.shown } }
            }
        }
    }
}
