import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// What a team is for, and what it has done.
ScrollArea {
    id: page

    required property Personnel personnel
    required property var team

    signal asked(var summon)
    signal edited()

    ProfileFiles { id: made; whose: page.team; workspace: Surroundings.boundWorkspace; isSeen: page.visible }
    ProfileRoutines {
        id: routines
        whose: page.team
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
            picture: Component { TeamPicture { team: page.team; side: 84 } }
            name: page.team.name
            role: "Team"
            description: page.team.description
            facts: {
                const facts = [{ symbol: "at", words: page.team.handle },
                    { symbol: "person.2", words: ProfileLook.members(page.team.members.length) }]
                return page.team.lead === "" ? facts : facts.concat({ symbol: "star", words: "Led by @" + page.team.lead })
            }
            ProfileActions {
                kind: "Team"
                name: page.team.name
                warning: "The team and its chats are removed. Its members stay: they're agents and people of their own. Its folder goes to the Trash, so it can be put back."
                onEdited: page.edited()
                onRemoving: outcome => page.personnel.teams.remove(page.team, outcome)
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
