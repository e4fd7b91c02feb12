import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// Who is on one team. Agents that are dropped on it join.
SidebarPage {
    id: page

    required property Personnel personnel
    required property var team
    readonly property bool hasLead: team.members.some(member => member.handle === team.lead)

    signal asked(var summon)

    component Part: SidebarSection {
        closed: page.closed
        onFolded: titles => page.closed = titles
    }
    // The members of one part. Each can be made the lead, if it is an agent, and taken off, from its menu.
    component Members: RowColumn {
        id: list
        required property bool areLeads
        Repeater {
            model: members.rows
            delegate: Loader {
                id: place
                required property var row // a TeamMember
                width: list.width
                active: row.isLead === list.areLeads
                visible: active
                sourceComponent: TeamMemberRow {
                    member: place.row
                    onAsked: summon => page.asked(summon)
                    onWantsMenu: (at, x, y) => menu.show(place.row, at, x, y)
                }
            }
        }
    }

    MemberList { id: members; personnel: page.personnel; whose: page.team }
    Outcome { id: changing }
    PopMenu {
        id: menu
        property var member

        function show(member, at, x, y) {
            menu.member = member
            popup(at, x, y)
        }

        PopMenuItem {
            text: "Make Lead"
            symbol: "star"
            visible: menu.member?.agent !== undefined && !menu.member.isLead
            height: visible ? implicitHeight : 0
            onTriggered: page.personnel.teams.setLead(menu.member.handle, page.team.handle, changing)
        }
        PopMenuItem {
            text: "Remove from Team"
            symbol: "person.badge.minus"
            onTriggered: page.personnel.teams.removeMember(menu.member.handle, page.team.handle, changing)
        }
    }

    SidebarHeading { kind: "Team"; symbol: "folder.and.person.fill"; title: page.team.name; detail: ProfileLook.members(page.team.members.length) }
    Trouble { leftPadding: 10; rightPadding: 10; text: changing.trouble; color: Theme.red }
    Part {
        title: "Lead"
        visible: page.team.members.length > 0
        Column {
            width: parent ? parent.width : 0
            Members { areLeads: true }
            SidebarNote { visible: !page.hasLead; text: "No lead yet." }
        }
    }
    Part {
        title: "Members"
        Column {
            width: parent ? parent.width : 0
            Members { areLeads: false }
            SidebarNote {
                visible: page.team.members.length <= (page.hasLead ? 1 : 0)
                text: page.hasLead ? "No one else is on the team." : "No members yet. Drag an agent here from the Agents list to add it, or choose the team from the agent's menu."
            }
        }
    }
    over: MemberDrop { personnel: page.personnel; team: page.team }
}
