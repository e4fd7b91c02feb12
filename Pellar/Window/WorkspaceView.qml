import QtQuick
import Pellar.Home
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes
import Pellar.Window

// The workspace on screen: bars on top, the page in the middle between two sidebars, and what opens over them.
Item {
    id: view

    readonly property bool isHome: state.isHome
    readonly property bool isActive: Window.active
    readonly property bool isSeen: Window.visibility !== Window.Hidden && Window.visibility !== Window.Minimized

    onIsActiveChanged: if (isActive) state.refresh()
    Component.onCompleted: {
        state.enter()
        navigation.answerSummons()
    }

    WorkspaceState { id: state }
    Navigation { id: navigation; state: state }
    Connections {
        target: Summons
        function onAskedChanged() { navigation.answerSummons() }
    }
    Timer { interval: 20000; repeat: true; running: view.isSeen; onTriggered: state.activeChats.refresh() }
    Timer { interval: 2000; repeat: true; running: view.isSeen; onTriggered: state.sites.noteRunning() }

    Item {
        id: room
        anchors { fill: parent; margins: 10 }

        Entering {
            id: bar
            width: 270
            height: 30
            edge: Qt.LeftEdge
            distance: 290
            response: 700
            isIn: state.entrance >= WorkspaceEntrance.Sides
            WorkspaceBar { anchors.fill: parent; workspaces: state.workspaces; onWantsNew: state.sheet = WorkspaceState.Workspace }
        }
        Entering {
            anchors { left: bar.right; right: clock.left; margins: 10 }
            height: 30
            edge: Qt.TopEdge
            distance: 80
            response: 600
            isIn: state.entrance >= WorkspaceEntrance.Bars
            WorkspaceToolbar { id: toolbar; anchors.fill: parent; window: state; offered: host.offered }
        }
        Entering {
            id: clock
            anchors.right: parent.right
            width: 270
            height: 30
            edge: Qt.RightEdge
            distance: 290
            response: 700
            isIn: state.entrance >= WorkspaceEntrance.Sides
            ClockBar { anchors.fill: parent }
        }

        Item {
            id: columns
            anchors { fill: parent; topMargin: 40 }

            Entering {
                id: left
                x: state.isLeftHidden ? -280 : 0
                width: 270
                height: parent.height
                edge: Qt.LeftEdge
                distance: 290
                response: 700
                isIn: state.entrance >= WorkspaceEntrance.Sides && !state.isLeftHidden
                Behavior on x { Spring { response: Motion.content } }
                WorkspaceSidebar { anchors.fill: parent; window: state }
            }
            Entering {
                id: middle
                anchors { left: left.right; leftMargin: 10; right: parent.right; top: parent.top; bottom: parent.bottom }
                response: 700
                isIn: state.entrance >= WorkspaceEntrance.All
                readonly property bool isHome: state.isHome
                readonly property bool isQuickStart: state.area === SidebarArea.Home && state.place === WorkspacePlace.QuickStart

                // These two keep what was begun in them.
                Resident {
                    isShown: middle.isHome
                    HomeView {
                        anchors.fill: parent
                        onWantsAgent: state.sheet = WorkspaceState.Agent
                        onWantsProject: state.sheet = WorkspaceState.Project
                        onWantsChat: (text, files) => navigation.startWork(text, files, state.workspaces.current)
                        onGrew: isTall => { if (!state.isExpanded) state.isDockHidden = isTall }
                    }
                }
                Resident {
                    isShown: middle.isQuickStart
                    SidebarSurface {
                        anchors.fill: parent
                        QuickStartView {
                            readonly property var workspace: state.workspaces.current
                            anchors.fill: parent
                            folder: state.personnel.agents.agents, state.filesFolder()
                            onStarted: (text, files) => navigation.startWork(text, files, workspace)
                            onClosed: state.place = WorkspacePlace.Home
                        }
                    }
                }
                Resident {
                    isShown: !middle.isHome && !middle.isQuickStart
                    SidebarSurface {
                        anchors.fill: parent
                        ChiefChatView { anchors.fill: parent; focus: true }
                    }
                }
            }
        }

        ToolbarPanelHost { id: host; anchors { fill: parent; topMargin: 36 } window: state; toolbar: toolbar; onAsked: summon => navigation.answer(summon) }
    }
    WindowSheet {
        isPresented: state.sheet === WorkspaceState.Workspace
        onDismissed: state.sheet = WorkspaceState.None
        panel: Component {
            NewWorkspaceForm { workspaces: state.workspaces; onCancel: state.sheet = WorkspaceState.None; onDone: state.sheet = WorkspaceState.None }
        }
    }
}
