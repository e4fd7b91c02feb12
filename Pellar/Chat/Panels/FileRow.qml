import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// One file that was given to a chat, with a button that opens it.
Item {
    id: line

    required property var row // a ChatFile
    required property date now
    readonly property int slash: row.path.lastIndexOf("/")

    signal clicked()

    x: 12
    width: ListView.view.width - 24
    height: place.height + 4

    HoverHandler { id: hover }
    Rectangle { anchors.fill: parent; radius: 8; color: Qt.alpha(Theme.accent, hover.hovered ? 0.14 : 0) }
    Press {
        id: place
        x: 4
        y: 2
        width: opener.x - 4 - x
        padding: 6
        text: line.row.path.slice(line.slash + 1)
        help: "Go to this in the chat"
        onClicked: line.clicked()
        contentItem: Item {
            implicitHeight: words.height
            FileSymbol {
                x: (22 - width) / 2
                anchors.verticalCenter: parent.verticalCenter
                file: line.row.path
                size: 16
                color: Theme.accentInk
            }
            Column {
                id: words
                x: 32
                width: (ago.visible ? ago.x - 16 : parent.width) - x
                spacing: 2
                Words { width: parent.width; text: place.text; font.weight: Font.Medium }
                Words {
                    width: parent.width
                    text: line.row.path.slice(0, line.slash)
                    elide: Text.ElideMiddle
                    font.pixelSize: Theme.caption
                    color: Theme.secondary
                }
            }
            Words {
                id: ago
                x: parent.width - width
                anchors.verticalCenter: parent.verticalCenter
                visible: !isNaN(line.row.at)
                text: visible ? ChatText.ago(line.row.at, line.now) : ""
                font.pixelSize: Theme.caption
                color: Theme.tertiary
            }
        }
    }
    PanelIconButton {
        id: opener
        x: parent.width - width - 10
        anchors.verticalCenter: parent.verticalCenter
        symbol: "arrow.up.forward.square"
        help: "Open the file"
        onClicked: line.row.open()
    }
}
