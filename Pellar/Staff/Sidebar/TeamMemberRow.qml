import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff

// One member of a team or a project, as its record has it.
Loader {
    id: place

    required property var member // a TeamMember
    property var project // whose member it is, if it is one's

    signal asked(var summon)
    signal wantsMenu(Item at, real x, real y)

    width: parent ? parent.width : implicitWidth
    sourceComponent: member.agent ? agentRow : member.person ? personRow : member.team ? teamRow : goneRow

    MenuCall { onCalled: (x, y) => place.wantsMenu(place, x, y) }

    Component {
        id: agentRow
        SidebarAgentRow {
            readonly property bool isOwn: agent.projects.length > 0 // of projects
            readonly property var owner: place.member.of // the project with which it is shown
            readonly property string belongs: place.project ? agent.name + " is one of " + place.project.name + "'s own agents."
                : owner ? agent.name + " is " + owner.name + "'s own agent. A click goes to the project." : ""
            agent: place.member.agent
            detail: isOwn && !place.project ? place.member.detail : agent.role || "@" + agent.handle
            help: isOwn ? [place.member.part, belongs].filter(words => words !== "").join("\n") : place.member.part || agent.name
            onClicked: {
                if (!isOwn)
                    place.asked(Summons.agent(agent.handle))
                else if (owner && !place.project)
                    place.asked(Summons.project(owner.handle))
            }
        }
    }
    Component {
        id: personRow
        SidebarPersonRow {
            person: place.member.person
            help: place.member.part || person.name
            onClicked: place.asked(Summons.person(person.handle))
        }
    }
    Component {
        id: teamRow
        SidebarTeamRow {
            team: place.member.team
            help: place.member.part || team.name
            onClicked: if (team.projects.length === 0) place.asked(Summons.team(team.handle)) // one of a project has no page of its own
        }
    }
    Component {
        id: goneRow
        SidebarRow { text: place.member.name; symbol: "person.slash"; help: "No one in the workspace has this handle any more." }
    }
}
