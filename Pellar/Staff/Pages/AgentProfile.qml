import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// Who an agent is, and what it has done.
ScrollArea {
    id: page

    required property Personnel personnel
    required property var agent

    signal asked(var summon)
    signal edited()

    ProfileFiles { id: made; whose: page.agent; workspace: Surroundings.boundWorkspace; isSeen: page.visible }
    ProfileRoutines {
        id: routines
        whose: page.agent
        chief: page.personnel.agents.chief
        workspace: Surroundings.boundWorkspace
        now: pages.now
    }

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
                { symbol: "cpu", words: page.personnel.agents.modelName(page.agent) || "No model" },
                { symbol: "bubble.left", words: Wording.counted(page.personnel.chatCount, "chat") }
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
