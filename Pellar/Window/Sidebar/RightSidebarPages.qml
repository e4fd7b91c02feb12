import QtQuick
import Pellar.Chat
import Pellar.Home
import Pellar.Projects
import Pellar.Staff
import Pellar.Themes
import Pellar.Window

// What the right column shows: the page that belongs to what is in the middle of the window.
Entering {
    id: column

    required property WorkspaceState window
    readonly property var pages: [undefined, agent, person, team, project, chat, chat, home] // by RightSidebar's kinds

    signal asked(var summon)

    edge: Qt.RightEdge
    distance: 290
    isIn: window.right.isIn

    Loader { anchors.fill: parent; sourceComponent: column.pages[column.window.page.kind] }

    Component { id: agent; AgentSidebar { agent: column.window.aside.agent; onAsked: summon => column.asked(summon) } }
    Component {
        id: person
        PersonSidebar {
            person: column.window.aside.person
            waiting: column.window.inbox.items
            chats: column.window.activeChats.chats
            onAsked: summon => column.asked(summon)
        }
    }
    Component { id: team; TeamSidebar { personnel: column.window.personnel; team: column.window.aside.team; onAsked: summon => column.asked(summon) } }
    Component {
        id: project
        ProjectSidebar {
            personnel: column.window.personnel
            project: column.window.aside.project
            library: column.window.toolbox.knowledge
            onAsked: summon => column.asked(summon)
        }
    }
    Component { id: chat; ChatSidebar { made: column.window.madeInChat } }
    Component {
        id: home
        HomeSidebar {
            artifacts: column.window.artifacts
            onAsked: summon => column.asked(summon)
            onWantsSettings: column.window.panel = column.window.panel === ToolbarPanel.Settings ? ToolbarPanel.None : ToolbarPanel.Settings
        }
    }
}
