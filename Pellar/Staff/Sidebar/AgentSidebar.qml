import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// What is known of one agent.
SidebarPage {
    id: page

    required property var agent

    signal asked(var summon)

    component Part: SidebarSection {
        closed: page.closed
        onFolded: titles => page.closed = titles
    }

    ProfileSide { id: side; whose: page.agent; workspace: Surroundings.boundWorkspace }

    SidebarHeading { kind: "Agent"; symbol: "person.badge.gearshape.fill"; title: page.agent.name; detail: page.agent.role }
    Part {
        title: "Details"
        Column {
            width: parent ? parent.width : 0
            Repeater {
                model: side.facts(page.agent)
                delegate: SidebarFact { required property var modelData; name: modelData.title; value: modelData.detail }
            }
        }
    }
    Part {
        title: "Instructions"
        Column {
            width: parent ? parent.width : 0
            Words {
                width: parent.width
                visible: text !== ""
                leftPadding: 10
                rightPadding: 10
                topPadding: 4
                bottomPadding: 4
                text: page.agent.instructions
                font.pixelSize: Theme.caption
                color: Theme.secondary
                wrapMode: Text.Wrap
                maximumLineCount: 8
                elide: Text.ElideRight
            }
            SidebarNote { visible: page.agent.instructions === ""; text: "No instructions yet. They're written in its AGENT.md." }
        }
    }
    Part {
        title: "Memory"
        SidebarItems { items: side.memory; now: page.now; note: "What " + page.agent.name + " remembers between chats is listed here." }
    }
    Part {
        title: "Skills"
        SidebarItems {
            items: side.skills
            now: page.now
            note: "The skills " + page.agent.name + " can use are listed here."
            onOpened: skill => page.asked(Summons.skill(skill.opens))
        }
    }
    Part {
        title: "Activity"
        SidebarItems {
            items: side.activity
            now: page.now
            note: "What " + page.agent.name + " has been doing in its chats is listed here."
            onOpened: step => page.asked(step.opens === "main" ? Summons.mainChat(page.agent.handle) : Summons.session(step.opens))
        }
    }
}
