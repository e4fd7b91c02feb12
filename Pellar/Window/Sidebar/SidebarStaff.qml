import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Window

// The agents, humans and teams of the workspace.
Item {
    id: staff

    required property WorkspaceState window
    readonly property Personnel personnel: window.personnel

    AgentList { id: agents; personnel: staff.personnel }
    PeopleList { id: people; roster: staff.personnel.people }
    TeamList { id: teams; roster: staff.personnel.teams }
    Timer { interval: 20000; repeat: true; triggeredOnStart: true; running: staff.visible; onTriggered: agents.now = new Date() }
    Connections {
        target: staff.window
        function onEntered() {
            agents.wanted = people.wanted = teams.wanted = ""
            joining.forget()
        }
    }

    // What can also be done by dragging an agent onto a team.
    Outcome { id: joining }
    PopMenu {
        id: menu
        property var agent
        readonly property var open: agent ? staff.personnel.teams.teams.filter(team => staff.personnel.newcomers("@" + agent.handle, team).length > 0) : []

        function show(agent, at, x, y) {
            menu.agent = agent
            joining.forget()
            if (open.length > 0)
                popup(at, x, y)
        }

        Instantiator {
            model: menu.open
            delegate: PopMenuItem {
                required property var modelData
                text: "Add to " + modelData.name
                symbol: "plus"
                onTriggered: staff.personnel.teams.addMembers([menu.agent.handle], modelData.handle, joining)
            }
            onObjectAdded: (at, item) => menu.insertItem(at, item)
            onObjectRemoved: (at, item) => menu.removeItem(item)
        }
    }

    SubtabStrip {
        id: strip
        y: 8
        width: parent.width
        leading: 10
        tabs: [Personnel.Agents, Personnel.Humans, Personnel.Teams]
        title: page => ["Agents", "Humans", "Teams"][page]
        selection: staff.personnel.page
        onChose: page => staff.personnel.page = page
    }
    Item {
        anchors { top: strip.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }

        SidebarRecords {
            anchors.fill: parent
            visible: staff.personnel.page === Personnel.Agents
            list: agents
            chosen: staff.personnel.agent?.handle ?? ""
            kinds: [Personnel.All, Personnel.Active, Personnel.Leaders, Personnel.Native, Personnel.Remote]
            title: filter => ["All", "Active", "Leaders", "Native", "Remote"][filter]
            kind: staff.personnel.agentFilter
            onChoseKind: filter => staff.personnel.agentFilter = filter
            problems: joining.trouble === "" ? staff.personnel.agents.problems : [joining.trouble, ...staff.personnel.agents.problems]
            prompt: "Find an agent"
            adds: "Add Agent"
            onAdd: staff.window.forms.open(FormKind.Agent)
            delegate: SidebarAgentRow {
                required property var row
                agent: row
                isChosen: staff.personnel.agent?.handle === row.handle
                onClicked: staff.personnel.toggleAgent(row.handle)
                MenuCall { onCalled: (x, y) => menu.show(row, parent, x, y) }
            }
        }
        SidebarRecords {
            anchors.fill: parent
            visible: staff.personnel.page === Personnel.Humans
            list: people
            chosen: staff.personnel.person?.handle ?? ""
            problems: staff.personnel.people.problems
            prompt: "Find a human"
            adds: "Add Human"
            onAdd: staff.window.forms.open(FormKind.Human)
            delegate: SidebarPersonRow {
                required property var row
                person: row
                isChosen: staff.personnel.person?.handle === row.handle
                onClicked: staff.personnel.togglePerson(row.handle)
            }
        }
        SidebarRecords {
            anchors.fill: parent
            visible: staff.personnel.page === Personnel.Teams
            list: teams
            chosen: staff.personnel.team?.handle ?? ""
            problems: staff.personnel.teams.problems
            prompt: "Find a team"
            adds: "Create Team"
            onAdd: staff.window.forms.open(FormKind.Team)
            delegate: SidebarTeamRow {
                required property var row
                team: row
                isChosen: staff.personnel.team?.handle === row.handle
                onClicked: staff.personnel.toggleTeam(row.handle)
            }
        }
    }
}
