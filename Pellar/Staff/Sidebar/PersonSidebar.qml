import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// What one human has to do. For the user, also what waits for them, and where they talked lately.
SidebarPage {
    id: page

    required property var person
    property var waiting: null // a model of InboxItem
    property var chats: null // a model of ActiveChat

    signal asked(var summon)

    component Part: SidebarSection {
        closed: page.closed
        onFolded: titles => page.closed = titles
    }

    PersonWork { id: work; whose: page.person; workspace: Surroundings.boundWorkspace }

    SidebarHeading { kind: "Human"; symbol: "person.fill"; title: page.person.name; detail: page.person.role }
    Part {
        title: "Details"
        Column {
            width: parent ? parent.width : 0
            SidebarFact { name: "Handle"; value: "@" + page.person.handle }
            SidebarFact { name: "Can be asked"; value: page.person.isAskable ? "Yes" : "No" }
            Repeater {
                model: page.person.contacts
                delegate: SidebarFact {
                    required property var modelData
                    name: modelData.label.toLowerCase().replace(/(^|\s)\S/g, letter => letter.toUpperCase())
                    value: modelData.value
                }
            }
        }
    }
    Part {
        title: "Assigned Work"
        Column {
            width: parent ? parent.width : 0
            SidebarItems {
                id: tasks
                items: work.tasks.filter(task => !task.isDone).map(task => task.item)
                onOpened: item => page.asked(Summons.project(item.opens))
            }
            RowColumn {
                Repeater {
                    model: work.projects
                    delegate: SidebarProjectRow {
                        required property var modelData
                        project: modelData.project
                        help: modelData.part || modelData.name
                        onClicked: page.asked(Summons.project(modelData.handle))
                    }
                }
                Repeater {
                    model: work.teams
                    delegate: SidebarTeamRow {
                        required property var modelData
                        team: modelData.team
                        help: modelData.part || modelData.name
                        onClicked: page.asked(Summons.team(modelData.handle))
                    }
                }
            }
            SidebarNote {
                visible: tasks.items.length + work.projects.length + work.teams.length === 0
                text: "The tasks, projects and teams given to " + (page.person.isYou ? "you" : page.person.name) + " are listed here."
            }
        }
    }
    Part {
        title: "Approvals"
        visible: page.person.isYou
        RowColumn {
            Repeater {
                id: approvals
                model: page.waiting
                delegate: SidebarItemRow {
                    required property var row
                    text: row.card.question
                    detail: row.card.partner + " · " + row.card.chat
                    help: row.card.question
                    isButton: true
                    onClicked: page.asked(Summons.inbox())
                    SidebarSymbol { anchors.centerIn: parent; name: "tray.full" }
                }
            }
            SidebarNote { visible: approvals.count === 0; text: "What agents are waiting on you to approve is listed here." }
        }
    }
    Part {
        title: "Activity"
        visible: page.person.isYou
        RowColumn {
            Repeater {
                id: active
                model: page.chats
                delegate: SidebarItemRow {
                    id: chat
                    required property var row
                    text: row.title || row.with
                    detail: row.with + " · " + ChatText.ago(row.updated, page.now)
                    isButton: true
                    onClicked: page.asked(Summons.chat(row.place, row.title))
                    SidebarSymbol { anchors.centerIn: parent; name: chat.row.symbol }
                }
            }
            SidebarNote { visible: active.count === 0; text: "The chats you've had in the past hour are listed here." }
        }
    }
}
