import QtQuick
import Pellar.Kit
import Pellar.Projects
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// Who is on a project, and with which part.
Column {
    id: section

    required property Personnel personnel
    required property ProjectThreads threads
    required property var project
    readonly property int count: project.members.length
    readonly property ProjectRoster projects: threads.projects

    signal asked(var summon)
    signal wantsMembers()

    width: parent ? parent.width : implicitWidth
    spacing: 10

    MemberList { id: members; personnel: section.personnel; whose: section.project }

    Item {
        width: parent.width
        height: 26
        Words { id: heading; anchors.verticalCenter: parent.verticalCenter; text: "Members"; font { pixelSize: 15; weight: Font.DemiBold } }
        Words {
            anchors { left: heading.right; leftMargin: 8; verticalCenter: parent.verticalCenter }
            text: section.count > 0 ? section.count : ""
            font { pixelSize: 12; weight: Font.Medium }
            color: Theme.secondary
        }
        AddMemberButton { anchors.right: parent.right; visible: section.count > 0; onClicked: section.wantsMembers() }
    }
    Rectangle {
        width: parent.width
        height: section.count > 0 ? rows.height : nobody.height
        radius: 10
        color: Theme.primary(0.04)

        RowColumn {
            id: rows
            width: parent.width
            Repeater {
                model: members.rows
                delegate: ProjectMemberRow {
                    required property var row
                    required property int index
                    width: rows.width
                    member: row
                    project: section.project.name
                    isBusy: change.isAwaited || naming.isAwaited
                    trouble: change.trouble
                    refusal: naming.trouble
                    onOpened: section.asked(row.agent ? Summons.agent(row.handle) : row.person ? Summons.person(row.handle) : Summons.team(row.handle))
                    onTalked: section.threads.newThreadWith(row.speaker)
                    onLedBy: section.projects.setLead(row.handle, section.project.handle, change)
                    onRemoved: section.projects.removeMember(row.handle, section.project.handle, change)
                    onNamed: part => {
                        // A row also goes because its member has been taken off.
                        if (section.project.members.some(member => member.handle === row.handle))
                            section.projects.setPart(part, row.handle, section.project.handle, naming)
                    }
                    Outcome { id: change }
                    Outcome { id: naming }
                    Rectangle { x: 56; width: parent.width - x; height: 1; visible: parent.index > 0; color: Theme.primary(0.14) }
                }
            }
        }
        Column {
            id: nobody
            anchors.horizontalCenter: parent.horizontalCenter
            visible: section.count === 0
            topPadding: 22
            bottomPadding: 22
            spacing: 10
            Words {
                width: Math.min(380, section.width - 40)
                text: "No one is on " + section.project.name + " yet. Add the agents, humans and teams who'll work on it together."
                font.pixelSize: Theme.callout
                color: Theme.secondary
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
            }
            AddMemberButton { anchors.horizontalCenter: parent.horizontalCenter; onClicked: section.wantsMembers() }
        }
    }
}
