import QtQuick
import Pellar.AIs
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// Who an agent is, and what it has done.
ScrollArea {
    id: page

    required property Personnel personnel
    required property var agent
    readonly property var brain: choices.of(agent)
    readonly property int chats: threads.count

    signal asked(var summon)
    signal edited()

    function counted(count: int, thing: string): string {
        return count + " " + thing + (count === 1 ? "" : "s")
    }

    ModelChoices { id: choices }
    ProfileFiles { id: made; whose: page.agent; workspace: Surroundings.boundWorkspace }
    ProfileRoutines { id: routines; whose: page.agent; chief: page.personnel.agents.chief; now: pages.now }
    Instantiator { id: threads; model: page.personnel.chats; delegate: QtObject { } }

    Column {
        width: page.width
        topPadding: 22
        bottomPadding: 22
        spacing: 20

        ProfileHeader {
            picture: Component { AgentPicture { agent: page.agent; side: 84 } }
            name: page.agent.name
            role: page.agent.role
            description: page.agent.description
            facts: [
                { symbol: "at", words: page.agent.handle },
                { symbol: "cpu", words: page.brain ? page.brain.name : "No model" },
                { symbol: "bubble.left", words: page.counted(page.chats, "chat") }
            ]
            ProfileActions {
                kind: "Agent"
                name: page.agent.name
                warning: name + " and its chats are removed. Its folder goes to the Trash, so it can be put back."
                canRemove: !page.agent.isChiefOfStaff
                onEdited: page.edited()
                onRemoving: outcome => page.personnel.agents.remove(page.agent, outcome)
            }
        }
        ProfilePages {
            id: pages
            chats: page.personnel.chats
            files: made.files
            routines: routines.items
            onOpenedChat: chat => page.personnel.open(chat)
            onOpenedFile: artifact => page.asked(Summons.made(artifact.id))
        }
    }
}
