import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// Somebody on a project, and what they do there.
Item {
    id: row

    required property var member // a TeamMember
    required property string project // its name
    property bool isBusy // a change is being written
    readonly property bool isAgent: member.agent !== undefined
    readonly property string name: member.name + (member.person && member.person.isYou ? " (you)" : "")
    readonly property string detail: {
        const listed = words => words.filter(word => word !== "").join(" · ")
        if (member.team) {
            const count = member.team.members.length
            return "Team · " + (count === 0 ? "No members" : count + " on it") + (member.team.lead === "" ? "" : ", led by @" + member.team.lead)
        }
        if (isAgent)
            return listed([member.isFixed || member.of ? row.project + "'s own agent" : "Agent", member.agent.role])
        return member.person ? listed(["Human", member.person.role]) : "No one in the workspace has this handle any more."
    }

    signal opened()
    signal talked()
    signal ledBy()
    signal removed()
    signal named(string part)

    // Words that were typed since are never replaced by what comes back.
    function keep() {
        if (part.text.trim() !== member.part)
            named(part.text.trim())
    }

    implicitHeight: 52
    Component.onDestruction: keep()

    Row {
        x: 12
        width: parent.width - 24
        height: parent.height
        spacing: 12

        Press {
            id: who
            width: 230
            height: parent.height
            text: row.name
            help: "Go to " + row.name
            enabled: row.isAgent || row.member.person !== undefined || row.member.team !== undefined
            onClicked: row.opened()
            contentItem: Item {
                Loader {
                    id: look
                    anchors.verticalCenter: parent.verticalCenter
                    sourceComponent: row.isAgent ? agent : row.member.person ? person : row.member.team ? team : gone
                }
                Column {
                    anchors { left: parent.left; leftMargin: 44; right: parent.right; verticalCenter: parent.verticalCenter }
                    spacing: 2
                    Words { width: parent.width; text: row.name; font.weight: Font.DemiBold }
                    Words { width: parent.width; text: row.detail; font.pixelSize: Theme.caption; color: Theme.secondary }
                }
            }
        }
        Field {
            id: part
            anchors.verticalCenter: parent.verticalCenter
            width: parent.width - who.width - ends.width - 24
            placeholderText: "Part on the project"
            name: row.name + "'s part on the project"
            text: row.member.part
            onAccepted: row.keep()
            onActiveFocusChanged: if (!activeFocus) row.keep()
        }
        Row {
            id: ends
            anchors.verticalCenter: parent.verticalCenter
            spacing: 8
            PanelIconButton {
                visible: row.member.speaker !== undefined
                symbol: "bubble.left"
                help: "Start a thread with " + row.name + (row.member.team ? "'s lead, @" + row.member.team.lead + "," : "") + " in " + row.project
                onClicked: row.talked()
            }
            Words {
                visible: row.member.isLead
                height: 24
                verticalAlignment: Text.AlignVCenter
                text: "★ Lead"
                font { pixelSize: 11; weight: Font.DemiBold }
                color: Theme.accent
            }
            PanelTextButton {
                visible: row.isAgent && !row.member.isLead
                enabled: !row.isBusy
                text: "Make Lead"
                help: "Have " + row.name + " lead " + row.project
                onClicked: row.ledBy()
            }
            PanelIconButton {
                visible: !row.member.isFixed
                enabled: !row.isBusy
                symbol: "minus.circle"
                help: "Take " + row.name + " off " + row.project
                onClicked: row.removed()
            }
            Symbol {
                anchors.verticalCenter: parent.verticalCenter
                width: 26
                visible: row.member.isFixed
                name: "lock"
                size: 11
                color: Theme.tertiary
            }
        }
    }

    Component { id: agent; AgentPicture { agent: row.member.agent; side: 32 } }
    Component { id: person; PersonPicture { person: row.member.person; side: 32 } }
    Component { id: team; TeamPicture { team: row.member.team; side: 32 } }
    Component { id: gone; Symbol { width: 32; name: "person.slash"; size: 14; color: Theme.secondary } }
}
