import QtQuick
import Pellar.Kit
import Pellar.Window

// The four areas of the left sidebar.
IconTabs {
    readonly property var looks: ({
        [SidebarArea.Home]: ["house.fill", "Home"],
        [SidebarArea.Personnel]: ["person.fill", "Personnel"],
        [SidebarArea.Projects]: ["folder.fill", "Projects"],
        [SidebarArea.Tools]: ["wrench.and.screwdriver.fill", "Tools"]
    })

    tabs: [SidebarArea.Home, SidebarArea.Personnel, SidebarArea.Projects, SidebarArea.Tools]
    symbol: area => looks[area][0]
    name: area => looks[area][1]
}
