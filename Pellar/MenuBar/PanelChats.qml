import QtQuick
import Pellar.Kit
import Pellar.MenuBar
import Pellar.Themes

// The saved chats of the workspace, by day.
Item {
    id: page

    required property PanelState models
    required property date now

    signal dismissed()

    function refresh() {
        chats.refresh()
    }

    ChatList { id: chats; state: page.models; now: page.now }

    SidebarNothing {
        anchors.verticalCenter: parent.verticalCenter
        visible: chats.known === 0 && chats.library.isRead
        symbol: "bubble.left"
        title: "No chats yet"
        detail: "Type below to start one."
    }
    Item {
        anchors.fill: parent
        visible: chats.known > 0

        FindField {
            id: find
            x: 10
            y: 10
            width: parent.width - 20
            height: 26
            prompt: "Find a chat"
            clearing: "Show every chat"
            wanted: chats.wanted
            onWants: words => chats.wanted = words
            onEscaped: page.dismissed()
        }
        SidebarNothing {
            anchors.verticalCenter: parent.verticalCenter
            visible: list.count === 0
            symbol: "magnifyingglass"
            title: "No chats found"
            detail: "None has “" + chats.wanted.trim() + "” in its title."
        }
        Trouble { id: trouble; x: 18; y: 42; width: parent.width - 36; text: chats.trouble; color: Theme.red }
        SidebarRows {
            id: list
            // Another page is read when the end comes near, and again while it still is.
            readonly property int wantsMore: chats.library.hasMore && originY + contentHeight - contentY - height < 200 ? chats.known : 0
            anchors { fill: parent; topMargin: trouble.visible ? trouble.y + trouble.height : 40; leftMargin: 5; rightMargin: 5 }
            model: chats.rows
            onWantsMoreChanged: if (wantsMore > 0) chats.library.more()
            delegate: Column {
                id: item
                required property var row // a ListedChat
                x: 3 // the ring around a row needs room
                width: list.width - 2 * x
                Words {
                    leftPadding: 10
                    topPadding: 10
                    bottomPadding: 2
                    visible: text !== ""
                    text: item.row.day.toUpperCase()
                    font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.6 }
                    color: Theme.tertiary
                }
                ListedChatRow {
                    width: parent.width
                    chat: item.row
                    now: page.now
                    onOpened: {
                        page.dismissed()
                        chats.open(item.row.info)
                    }
                    onRenamed: title => chats.rename(item.row.info, title)
                    onRemoved: chats.remove(item.row.info)
                }
            }
            footer: Column {
                width: list.width
                Repeater { model: chats.library.problems; delegate: SidebarNote { required property string modelData; text: modelData } }
                Item {
                    width: parent.width
                    height: 30
                    visible: chats.library.hasMore
                    Row {
                        anchors.centerIn: parent
                        visible: list.wantsMore > 0 // what moves out of sight costs as much as what is seen
                        spacing: 6
                        Spinner { size: 12 }
                        Words { text: "Loading more chats…"; font.pixelSize: Theme.caption; color: Theme.tertiary }
                    }
                }
            }
        }
    }
}
