import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// Who somebody is, and what they have to do in the workspace.
Item {
    id: page

    required property Personnel personnel
    required property var person
    property QtObject sidebar // the window's RightSidebarSwitch
    property string shown: "Tasks"
    readonly property var symbols: ({ "Tasks": "checklist", "Projects": "folder", "Teams": "person.3" })
    readonly property string are: person.isYou ? "you're" : person.name + " is"
    readonly property var nothing: ({
        "Tasks": "The tasks given to " + (person.isYou ? "you" : person.name) + " in projects' plans are listed here.",
        "Projects": "The projects " + are + " on are listed here.",
        "Teams": "The teams " + are + " on are listed here."
    })

    signal asked(var summon)
    signal edited()

    function contactSymbol(label: string): string {
        return /mail/i.test(label) ? "envelope" : /phone|mobile/i.test(label) ? "phone" : "link"
    }

    PersonWork { id: work; whose: page.person; workspace: Surroundings.boundWorkspace; isSeen: page.visible }

    ProfileTabs {
        id: strip
        width: parent.width
        symbol: "person.fill"
        title: page.person.name
        sidebar: page.sidebar
        onDismissed: page.personnel.chooseNobody()
    }
    ScrollArea {
        id: area
        anchors { top: strip.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }

        Column {
            width: area.width
            topPadding: 22
            bottomPadding: 22
            spacing: 20

            ProfileHeader {
                picture: Component { PersonPicture { person: page.person; side: 84 } }
                name: page.person.name
                role: page.person.role || "Human"
                description: page.person.description
                facts: {
                    const facts = [{ symbol: "at", words: page.person.handle }]
                    if (page.person.isYou)
                        facts.push({ symbol: "checkmark.circle", words: "You" })
                    if (!page.person.isAskable)
                        facts.push({ symbol: "hand.raised", words: "Not to be asked" })
                    for (const contact of page.person.contacts)
                        facts.push({ symbol: page.contactSymbol(contact.label), words: contact.value, help: contact.label })
                    return facts
                }
                ProfileActions {
                    kind: "Human"
                    name: page.person.name
                    warning: name + "'s record is removed. Its folder goes to the Trash, so it can be put back."
                    canRemove: !page.person.isYou
                    onEdited: page.edited()
                    onRemoving: outcome => page.personnel.people.remove(page.person, outcome)
                }
            }
            Column {
                width: parent.width
                spacing: 10
                SubtabStrip {
                    width: parent.width
                    tabs: Object.keys(page.symbols)
                    symbol: tab => page.symbols[tab]
                    selection: page.shown
                    leading: 22
                    onChose: tab => page.shown = tab
                }
                ProfileList {
                    x: 12
                    width: parent.width - 24
                    model: page.shown === "Tasks" ? work.tasks : page.shown === "Projects" ? work.projects : work.teams
                    nothing: page.nothing[page.shown]
                    delegate: ProfileRow {
                        required property var modelData
                        readonly property bool isTask: modelData.task !== undefined
                        readonly property string project: (modelData.project?.handle ?? modelData.team?.projects[0]) ?? "" // a team may be one's own
                        width: ListView.view.width
                        isButton: true
                        symbol: isTask ? modelData.symbol : modelData.team ? "person.3" : "folder"
                        text: isTask ? modelData.title : modelData.name
                        detail: isTask ? modelData.detail : modelData.part
                        onClicked: page.asked(project === "" ? Summons.team(modelData.handle) : Summons.project(project))
                    }
                }
            }
        }
    }
}
