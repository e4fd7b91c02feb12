import QtQuick
import Pellar.Shared
import Pellar.Staff

// The top of an agent's page, and below it the page of a team.
Item {
    id: page

    required property QtObject personnel

    ProfileTabs {
        width: page.width
        symbol: "person.fill"
        title: "Ada"
        chats: page.personnel.tabs
        canAdd: true
        onAdded: page.personnel.newThread()
    }
    ProfileActions {
        y: 60
        kind: "Agent"
        name: "Ada"
        warning: "Its chats go with it."
        onRemoving: outcome => page.personnel.agents.remove(page.personnel.agent, outcome)
    }
    Item {
        y: 200
        width: page.width
        height: 200
        Loader {
            anchors.fill: parent
            active: page.personnel.teams.teams.length > 0
            sourceComponent: MemberDrop { personnel: page.personnel; team: page.personnel.teams.teams[0] }
        }
    }
}
