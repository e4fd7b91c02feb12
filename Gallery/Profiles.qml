import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// What the pages of agents, people, teams and projects are made of.
Item {
    id: page

    width: 1300
    height: 760

    readonly property var ada: ({ handle: "ada", name: "Ada" })
    readonly property var site: ({ handle: "site", name: "Site" })

    // Stands for the chats that are open with somebody.
    component Chats: QtObject {
        property string front
        property QtObject mainChat: QtObject { }
        property QtObject shown: front === "" ? null : mainChat
        readonly property string mainID: "main chat"
        property ListModel tabs: ListModel { }
        function show(id) { front = id }
        function close(id) { }
        function fill(names) { names.forEach((title, at) => tabs.append({ row: { id: String(at), title: title } })) }
    }
    component Page: SidebarSurface { width: 610; height: 150 }

    ThemeBackground { anchors.fill: parent }
    RightSidebarSwitch { id: sidebar; Component.onCompleted: enter("here", true) }
    Chats { id: few; front: "1"; Component.onCompleted: fill(["New Thread", "Plan the summer party with everybody", "Tax"]) }
    Chats { id: many; front: "8"; Component.onCompleted: fill([..."abcdefghijkl"].map(letter => letter + " thread with a long name")) }
    Chats { id: none }

    Page { x: 20; y: 20; ProfileTabs { width: parent.width; symbol: "person.badge.gearshape.fill"; title: "Ada"; chats: none; canAdd: true; sidebar: sidebar } }
    Page { x: 20; y: 190; width: 1260; ProfileTabs { width: parent.width; symbol: "person.badge.gearshape.fill"; title: "Ada"; chats: few; canAdd: true; sidebar: sidebar } }
    Page { x: 20; y: 360; ProfileTabs { width: parent.width; symbol: "folder.fill"; title: "Site"; chats: many; canAdd: true; sidebar: sidebar } }
    Page { x: 660; y: 360; ProfileTabs { width: parent.width; symbol: "person.fill"; title: "Cleo" } }

    Row {
        x: 660
        y: 30
        spacing: 20
        AgentPicture { agent: page.ada; side: 84 }
        PersonPicture { person: ({ handle: "cleo", name: "Zoë" }); side: 84 }
        TeamPicture { team: ({ handle: "writers" }); side: 84 }
        ProjectPicture { project: page.site; side: 84 }
        Column {
            spacing: 8
            Row {
                spacing: 8
                AgentPicture { agent: page.ada; side: 32; corner: 8 }
                TeamPicture { team: ({ handle: "writers" }); side: 32; corner: 8 }
                ProjectPicture { project: page.site; side: 32 }
            }
            Row {
                spacing: 8
                ProfileChip { symbol: "at"; text: "ada" }
                ProfileChip { symbol: "star"; text: "Led by @ada" }
            }
        }
    }
    ProfileActions { x: 1140; y: 130; kind: "Agent"; name: "Ada" }

    SidebarSurface {
        x: 20
        y: 530
        width: 610
        height: 215
        ProfilePages {
            y: 10
            chats: ListModel {
                id: threads
                Component.onCompleted: {
                    append({ row: { id: "1", title: "Plan the summer party", updated: new Date(Date.now() - 7200000), isAgentsOnly: false } })
                    append({ row: { id: "2", title: "Check the figures of the last quarter", updated: new Date(Date.now() - 90000000), isAgentsOnly: true } })
                }
            }
        }
    }
    SidebarSurface {
        x: 660
        y: 530
        width: 610
        height: 215
        ProfilePages { y: 10; page: "Routines"; routines: [{ symbol: "pause.circle", title: "Morning news · Every day", detail: "Paused" }] }
    }
}
