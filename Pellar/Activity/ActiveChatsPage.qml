import QtQuick
import QtQuick.Templates as T
import Pellar.Activity
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// The chats in which something was said lately.
Item {
    id: page

    required property ActiveChats active
    property date now: new Date()

    signal opened(var chat)

    ActivityHeading {
        id: heading
        symbol: "bolt.horizontal"
        title: "Active Chats"
        Words { rightPadding: 6; text: list.count + " in the past hour"; font.pixelSize: Theme.caption; color: Theme.secondary }
    }
    ListView {
        id: list
        anchors { top: heading.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        model: page.active.chats
        spacing: 6
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollBar { }
        header: Item { height: 14 }
        footer: Item { height: 14 }
        delegate: ActiveChatRow { x: 16; width: list.width - 32; now: page.now; onClicked: page.opened(row) }
        FingerDrag { }
        RowKeys { view: list }
    }
    Loader {
        anchors.fill: list
        active: list.count === 0
        sourceComponent: Notice {
            symbol: "bolt.horizontal"
            title: "No Active Chats"
            words: "A chat is listed here for an hour after something is said in it."
        }
    }
}
