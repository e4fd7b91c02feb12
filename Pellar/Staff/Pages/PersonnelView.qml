import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// The page of whoever is chosen among the staff. Each has one of their own.
Item {
    id: view

    required property Personnel personnel
    property QtObject sidebar // the window's RightSidebarSwitch
    readonly property var pages: ["agent", "person", "team"] // by the kinds of a choice
    readonly property string shown: personnel.chosen ? pages[personnel.chosen.kind] + "/" + personnel.chosen.handle : ""

    signal asked(var summon)
    signal wantsAgent()
    signal wantsHuman()
    signal wantsTeam()
    signal edited(var who)

    function takeKeyboard() { chosenPage.itemAt(0).item?.takeKeyboard?.() } // the chat that is shown, if one is

    Repeater {
        id: chosenPage
        model: [view.shown]
        delegate: Loader {
            required property string modelData
            anchors.fill: parent
            focus: true
            sourceComponent: ({ agent: agent, person: person, team: team })[modelData.split("/")[0]] ?? nobody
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
            tabs: view.personnel.tabs
            onAdded: view.personnel.newThread()
            onAsked: summon => view.asked(summon)
            onDismissed: view.personnel.chooseNobody()
            symbol: "person.badge.gearshape.fill"
            title: ownAgent.record.name
            sidebar: view.sidebar
            KeptRecord { id: ownAgent; chosen: view.personnel.agent }
            profile: Component {
                AgentProfile {
                    personnel: view.personnel
                    agent: ownAgent.record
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
            readonly property string chief: view.personnel.agents.chief?.name ?? ""
            tabs: view.personnel.tabs
            onAdded: view.personnel.newThread()
            onAsked: summon => view.asked(summon)
            onDismissed: view.personnel.chooseNobody()
            symbol: "folder.and.person.fill"
            title: ownTeam.record.name
            canTalk: ownTeam.record.lead !== ""
            sidebar: view.sidebar
            KeptRecord { id: ownTeam; chosen: view.personnel.team }
            profile: Component {
                TeamProfile {
                    personnel: view.personnel
                    team: ownTeam.record
                    onAsked: summon => view.asked(summon)
                    onEdited: view.edited(view.personnel.chosen)
                }
            }
            notice: Component {
                Notice {
                    symbol: "star"
                    title: "The " + ownTeam.record.name + " Team Needs a Lead"
                    words: "What you say to a team comes to its lead, who answers or brings in the member whose part it is. Drag an agent onto this page from the sidebar's Agents list (the first one put on a team leads it), or let " + (teamPage.chief || "Pellar") + " lead it for now."
                    Outcome { id: leading }
                    Column {
                        width: 292
                        spacing: 6
                        PanelTextButton {
                            anchors.horizontalCenter: parent.horizontalCenter
                            visible: teamPage.chief !== ""
                            enabled: !leading.isAwaited
                            text: "Make " + teamPage.chief + " the Lead"
                            onClicked: view.personnel.teams.makeChiefLead(ownTeam.record.handle, leading)
                        }
                        Trouble { text: leading.trouble; color: Theme.red; horizontalAlignment: Text.AlignHCenter }
                    }
                }
            }
            MemberDrop { personnel: view.personnel; team: ownTeam.record }
        }
    }
    Component {
        id: person
        PersonProfile {
            KeptRecord { id: ownPerson; chosen: view.personnel.person }
            personnel: view.personnel
            person: ownPerson.record
            sidebar: view.sidebar
            onAsked: summon => view.asked(summon)
            onEdited: view.edited(view.personnel.chosen)
        }
    }
}
