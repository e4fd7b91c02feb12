import QtQuick
import Pellar.Chat
import Pellar.Shared
import Pellar.Staff

// The page of an agent, a team or a project: its profile, and the chats with it, in tabs.
Item {
    id: page

    required property ChatTabs tabs
    required property string symbol
    required property string title
    property QtObject sidebar // the window's RightSidebarSwitch
    property Component profile
    property Component notice // stands in the place of a chat that can't be held
    property bool canTalk: true
    property bool canAdd: canTalk

    signal asked(var summon)
    signal added()
    signal dismissed()

    Component.onCompleted: tabs = tabs // its own, also when others are chosen

    ProfileTabs {
        id: strip
        width: parent.width
        symbol: page.symbol
        title: page.title
        chats: page.tabs
        isOverChat: page.canTalk && page.tabs !== null && page.tabs.shown !== null
        canAdd: page.canAdd
        sidebar: page.sidebar
        onAdded: page.added()
        onDismissed: page.dismissed()
    }
    Loader {
        id: body
        readonly property Conversation chat: page.tabs ? page.tabs.shown : null
        anchors { top: strip.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        focus: true
        sourceComponent: !chat ? page.profile : page.canTalk ? undefined : page.notice
        Repeater { // each chat has a screen of its own
            model: body.chat && page.canTalk ? [body.chat] : []
            delegate: ChatScreen {
                required property Conversation modelData
                anchors.fill: parent
                chat: modelData
                isEmbedded: true
                openThread: summon => page.asked(summon)
                focus: true
            }
        }
    }
}
