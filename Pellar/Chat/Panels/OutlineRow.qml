import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// One thing that was said: by whom, what, and how long ago.
Press {
    id: line

    required property var row // a ChatGist
    required property date now

    x: 12
    width: ListView.view.width - 24
    corner: 8
    text: row.text
    help: "Go to this in the chat"

    contentItem: Item {
        implicitHeight: said.height + 16
        Symbol {
            x: 10 + (18 - width) / 2
            y: said.y + said.baselineOffset + 2 - height
            name: line.row.isMine ? "person.fill" : "pellar"
            size: line.row.isMine ? 11 : 14
            color: line.row.isMine ? Theme.secondary : Theme.accentInk
        }
        Words {
            id: said
            x: 38
            y: 8
            width: (age.visible ? age.x - 10 : parent.width - 10) - x
            text: line.text
            wrapMode: Text.Wrap
            maximumLineCount: 2
            elide: Text.ElideRight
            font.weight: line.row.isMine ? Font.Medium : Font.Normal
            color: line.row.isMine ? Theme.ink : Theme.secondary
        }
        Words {
            id: age
            x: parent.width - width - 10
            anchors.baseline: said.baseline
            visible: !isNaN(line.row.at)
            text: visible ? ChatText.age(line.row.at, line.now) : ""
            font.pixelSize: Theme.caption
            color: Theme.tertiary
            Help { text: ChatText.moment(line.row.at) }
        }
    }
    background: Rectangle { radius: 8; color: Qt.alpha(Theme.accent, line.isUnderPointer ? 0.14 : 0) }
}
