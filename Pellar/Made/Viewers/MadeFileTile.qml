import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// One file that a chat made, in a grid.
Press {
    id: tile

    required property var made // a MadeByStep
    property MadeShown shown: null // the chat's place for the page of a made thing
    property int side: 160 // how large the picture is needed
    property date now: new Date()
    readonly property var file: made.file
    readonly property bool fills: file.kind === MadeFileKind.Picture || file.kind === MadeFileKind.Video

    text: MadeText.kindOf(file) + ": " + file.name
    help: file.path
    Accessible.description: "" // that is long
    corner: 8
    onClicked: shown ? shown.show(file, made.tool) : Previews.show(file.content, file.name)

    MadeFileActions { id: hand; content: tile.file.content; name: tile.file.name }
    MadeDrag { actions: hand }
    MouseArea { anchors.fill: parent; acceptedButtons: Qt.RightButton; onClicked: menu.popup() } // a handler would let the press through
    PopMenu {
        id: menu
        PopMenuItem { text: "Quick Look"; enabled: Previews.canShow(tile.file.content); onTriggered: Previews.show(tile.file.content, tile.file.name) }
        PopMenuItem { text: "Open"; onTriggered: hand.open() }
        PopMenuItem { text: "Show in " + Wording.fileBrowser; onTriggered: hand.show(tile.file.path) }
    }

    contentItem: Column {
        spacing: 5

        Item {
            width: parent.width
            height: width

            Rectangle { anchors.fill: parent; radius: 8; color: Theme.primary(0.06) }
            FileLook {
                id: picture
                anchors { fill: parent; margins: tile.fills ? 0 : 10 }
                file: tile.file.content
                edge: tile.side
                revision: tile.shown?.artifacts.readings ?? 0 // what a command changes has no step of its own
                fills: tile.fills
                radius: tile.fills ? 8 : 0
            }
            Symbol {
                anchors.centerIn: parent
                visible: !picture.isThere
                name: ["photo", "film", "waveform", "doc.text"][tile.file.kind]
                size: 24
                color: Theme.tertiary
            }
            PlayBadge {
                anchors { right: parent.right; bottom: parent.bottom; margins: 6 }
                visible: tile.file.kind === MadeFileKind.Video || tile.file.kind === MadeFileKind.Sound
            }
            Rectangle {
                anchors.fill: parent
                radius: 8
                color: "transparent"
                border { width: tile.isChosen ? 2 : 1; color: tile.isChosen || tile.isUnderPointer ? Theme.accent : Theme.primary(0.14) }
            }
        }
        Words { width: parent.width; text: tile.file.name; elide: Text.ElideMiddle; font { pixelSize: 11; weight: Font.Medium } }
        Words { width: parent.width; text: MadeText.ofFile(tile.made, tile.now); font.pixelSize: 10; color: Theme.secondary }
    }
}
