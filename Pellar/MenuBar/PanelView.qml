import QtQuick
import Pellar.Chat
import Pellar.Home
import Pellar.Kit
import Pellar.MenuBar
import Pellar.Shared
import Pellar.Themes

// All of the panel: its tabs, and below them a box in which a new chat begins at once. It stays as it is while the panel is closed.
Item {
    id: panel

    required property var outline // these are given by the window
    property bool pointsDown
    property bool isCut // the window itself has that outline
    property int section
    property date now: new Date()
    property int readings // of what was made: while the panel is closed, its pictures aren't looked at anew
    readonly property bool isOpen: Window.visibility !== Window.Hidden
    readonly property var sections: [
        { symbol: "house.fill", title: "Home", page: home },
        { symbol: "person.fill", title: "Personnel", page: personnel },
        { symbol: "folder.fill", title: "Files", page: files },
        { symbol: "bubble.left.fill", title: "Chats", page: chats },
        { symbol: "cart.fill", title: "Store", page: store },
        { symbol: "gearshape.fill", title: "Settings", page: settings }
    ]

    signal dismissed()
    signal mainWanted()

    onIsOpenChanged: if (isOpen) box.takeKeyboard() // a new chat begins with what is typed

    // The open tab reads anew what it shows. The window asks for it, too, as soon as the panel is seen.
    function refresh() {
        now = new Date()
        if (isOpen && page.item && page.item.refresh)
            page.item.refresh()
    }
    function ask(summon: var) {
        dismissed()
        Summons.ask(summon)
    }

    PanelState { id: here; onEntered: Qt.callLater(panel.refresh) }
    Binding on readings { when: panel.isOpen; value: here.artifacts.readings; restoreMode: Binding.RestoreNone }
    QuickStart { id: starts; page: "panel" }
    Timer { interval: 30000; repeat: true; running: panel.isOpen; onTriggered: panel.now = new Date() }

    PanelGround { anchors.fill: parent; theme: Surroundings.theme; backdrop: Surroundings.backdrop; outline: panel.outline; fillsAll: panel.isCut }
    KeyAnswer { key: Qt.Key_Escape; onPressed: panel.dismissed() }

    Item {
        anchors { fill: parent; topMargin: panel.pointsDown ? 0 : 11; bottomMargin: panel.pointsDown ? 11 : 0 }

        IconTabs {
            id: tabs
            width: parent.width
            isPlain: true
            margin: 12
            tabs: panel.sections.map((section, at) => at)
            symbol: at => panel.sections[at].symbol
            name: at => panel.sections[at].title
            chosen: panel.section
            onChose: at => panel.section = at
        }
        Loader {
            id: page
            anchors { top: tabs.bottom; bottom: line.top; left: parent.left; right: parent.right }
            sourceComponent: panel.sections[panel.section].page
            onLoaded: panel.refresh()
        }
        Rectangle { id: line; anchors.bottom: box.top; width: parent.width; height: 1; color: Theme.primary(0.14) }
        ChatBox {
            id: box
            anchors.bottom: parent.bottom
            width: parent.width
            placeholder: "Start a chat"
            draft: starts.draft
            commands: starts.commands
            onSend: (text, files) => {
                panel.dismissed()
                here.start(text, files)
            }
        }
    }

    Component {
        id: home
        PanelHome {
            models: here
            now: panel.now
            revision: panel.readings
            onDismissed: panel.dismissed()
            onAsked: summon => panel.ask(summon)
            onMainWanted: {
                panel.dismissed()
                panel.mainWanted()
            }
        }
    }
    Component { id: personnel; PanelPersonnel { models: here; onAsked: summon => panel.ask(summon) } }
    Component {
        id: files
        PanelFiles {
            artifacts: here.artifacts
            now: panel.now
            revision: panel.readings
            onDismissed: panel.dismissed()
            onAsked: summon => panel.ask(summon)
        }
    }
    Component { id: chats; PanelChats { models: here; now: panel.now; onDismissed: panel.dismissed() } }
    Component { id: store; PanelStore { } }
    Component { id: settings; PanelSettings { onAsked: summon => panel.ask(summon) } }
}
