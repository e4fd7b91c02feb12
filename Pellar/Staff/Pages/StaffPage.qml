import QtQuick
import Pellar.Chat
import Pellar.Shared
import Pellar.Staff

// The page of an agent, a team or a project: its profile, and the chats with it, in tabs.
Item {
    id: page

    required property ChatTabs tabs // of whoever is chosen
    property ChatTabs ownTabs: null // those that were there first: it keeps them when others are chosen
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

    function takeKeyboard() { screens.itemAt(0)?.takeKeyboard() }
    onTabsChanged: ownTabs = ownTabs ?? tabs

    ProfileTabs {
        id: strip
        width: parent.width
        symbol: page.symbol
        title: page.title
        chats: page.ownTabs
        isOverChat: page.canTalk && page.ownTabs !== null && page.ownTabs.shown !== null
        canAdd: page.canAdd
        sidebar: page.sidebar
        onAdded: page.added()
        onDismissed: page.dismissed()
    }
    Loader {
        id: body
        readonly property Conversation chat: page.ownTabs ? page.ownTabs.shown : null
        anchors { top: strip.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        focus: true
        sourceComponent: !chat ? page.profile : page.canTalk ? undefined : page.notice
        Repeater { // each chat has a screen of its own
            id: screens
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
