import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff

// The page of whoever is chosen among the staff. Each has one of their own.
Item {
    id: view

    required property Personnel personnel
    property QtObject sidebar // the window's RightSidebarSwitch
    readonly property var chosen: personnel.team || personnel.person || personnel.agent ? personnel.chosen : undefined
    readonly property string shown: chosen ? chosen.kind + "/" + chosen.handle : ""

    signal asked(var summon)
    signal wantsAgent()
    signal wantsHuman()
    signal wantsTeam()
    signal edited(var who)

    Repeater {
        model: [view.shown]
        delegate: Loader {
            required property string modelData
            anchors.fill: parent
            focus: true
            sourceComponent: view.personnel.team ? team : view.personnel.person ? person : view.personnel.agent ? agent : nobody
        }
    }

    Component {
        id: nobody
        PersonnelPanel {
            personnel: view.personnel
            onWantsAgent: view.wantsAgent()
            onWantsHuman: view.wantsHuman()
            onWantsTeam: view.wantsTeam()
        }
    }
    Component {
        id: agent
        StaffPage {
            id: agentPage
            property var record
            Binding on record { when: view.personnel.agent !== undefined; value: view.personnel.agent; restoreMode: Binding.RestoreNone }
            tabs: view.personnel.tabs
            onAdded: view.personnel.newThread()
            onAsked: summon => view.asked(summon)
            onDismissed: view.personnel.chooseNobody()
            symbol: "person.badge.gearshape.fill"
            title: record.name
            sidebar: view.sidebar
            profile: Component {
                AgentProfile {
                    personnel: view.personnel
                    agent: agentPage.record
                    onAsked: summon => view.asked(summon)
                    onEdited: view.edited(view.personnel.chosen)
                }
            }
        }
    }
    Component {
        id: team
        StaffPage {
            id: teamPage
            property var record
            Binding on record { when: view.personnel.team !== undefined; value: view.personnel.team; restoreMode: Binding.RestoreNone }
            readonly property var chief: view.personnel.agents.chief
            tabs: view.personnel.tabs
            onAdded: view.personnel.newThread()
            onAsked: summon => view.asked(summon)
            onDismissed: view.personnel.chooseNobody()
            symbol: "folder.and.person.fill"
            title: record.name
            canTalk: record.lead !== ""
            sidebar: view.sidebar
            profile: Component {
                TeamProfile {
                    personnel: view.personnel
                    team: teamPage.record
                    onAsked: summon => view.asked(summon)
                    onEdited: view.edited(view.personnel.chosen)
                }
            }
            notice: Component {
                Notice {
                    readonly property string name: teamPage.chief ? teamPage.chief.name : "Pellar"
                    symbol: "star"
                    title: "The " + teamPage.record.name + " Team Needs a Lead"
                    words: "What you say to a team comes to its lead, who answers or brings in the member whose part it is. Drag an agent onto this page from the sidebar's Agents list (the first one put on a team leads it), or let " + name + " lead it for now."
                    Outcome { id: leading }
                    PanelTextButton {
                        visible: teamPage.chief !== undefined
                        enabled: !leading.isAwaited
                        text: "Make " + parent.parent.parent.name + " the Lead"
                        onClicked: view.personnel.teams.makeChiefLead(teamPage.record.handle, leading)
                    }
                    Trouble { text: leading.trouble }
                }
            }
            MemberDrop { personnel: view.personnel; team: teamPage.record }
        }
    }
    Component {
        id: person
        PersonProfile {
            property var record
            Binding on record { when: view.personnel.person !== undefined; value: view.personnel.person; restoreMode: Binding.RestoreNone }
            personnel: view.personnel
            person: record
            sidebar: view.sidebar
            onAsked: summon => view.asked(summon)
            onEdited: view.edited(view.personnel.chosen)
        }
    }
}
