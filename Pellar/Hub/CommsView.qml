import QtQuick
import Pellar.Chat
import Pellar.Hub
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// The hub of a workspace: its agents, and the main chat with the chosen one.
WindowFrame {
    id: view

    required property CommsHub hub
    readonly property var agent: hub.personnel.agent
    readonly property Conversation chat: agent && hub.personnel.tabs ? hub.personnel.tabs.mainChat : null
    readonly property bool isActive: Window.active

    // What a chat has made stands beside it, as soon as there is something.
    function arrange() {
        if (chat && agent)
            switching.enter("chat " + agent.handle, found.count > 0)
        else
            switching.leave()
    }

    activeChats: hub.activeChats
    onChatChanged: arrange()
    onIsActiveChanged: {
        if (isActive) {
            hub.personnel.refresh()
            hub.list.refresh()
        }
    }
    RightSidebarSwitch { id: switching }
    MadeInChat { id: found; chat: view.chat; onCountChanged: view.arrange() }
    Timer { interval: 5000; repeat: true; triggeredOnStart: true; running: view.isSeen; onTriggered: view.hub.list.refresh() }

    CommsSidebar {
        id: column
        width: 260
        height: parent.height
        list: view.hub.list
        chosen: view.agent ? view.agent.handle : ""
        onChose: agent => view.hub.toggle(agent)
    }
    Loader {
        id: aside
        property real way: switching.isShown ? 1 : 0
        Behavior on way { Spring { response: Motion.content } }
        x: parent.width - way * width
        width: 260
        height: parent.height
        active: way > 0
        opacity: way
        sourceComponent: ChatSidebar { made: found }
    }
    SidebarSurface {
        anchors { left: column.right; leftMargin: 10; right: parent.right; rightMargin: aside.way * 270; top: parent.top; bottom: parent.bottom }

        CommsNothing { anchors.fill: parent; visible: !view.chat; agents: view.hub.list.count }
        Repeater { // each chat has a screen of its own
            model: view.chat ? [view.chat] : []
            delegate: CommsChat {
                required property Conversation modelData
                anchors.fill: parent
                agent: view.agent ?? { handle: "", name: "", role: "" } // the chat goes a moment later than its agent
                chat: modelData
                sidebar: switching
                focus: true
                onClosed: view.hub.personnel.chooseNobody()
            }
        }
    }
}
