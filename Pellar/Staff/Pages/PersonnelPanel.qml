import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// Stands on the personnel page while nobody is chosen.
Item {
    id: page

    required property Personnel personnel

    signal wantsAgent()
    signal wantsHuman()
    signal wantsTeam()

    Column {
        anchors.centerIn: parent
        width: Math.min(parent.width - 48, 560)
        spacing: 14

        Symbol { anchors.horizontalCenter: parent.horizontalCenter; name: "person.2.fill"; size: 44; weight: Font.Light; color: Theme.tertiary }
        Words { anchors.horizontalCenter: parent.horizontalCenter; text: "Personnel"; font { pixelSize: 26; weight: Font.DemiBold } }
        Words {
            anchors.horizontalCenter: parent.horizontalCenter
            width: Math.min(400, parent.width)
            text: "Everyone who works in this workspace: its agents, its humans and its teams. Choose one in the sidebar to see it; choose it again to come back here."
            color: Theme.secondary
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
        }
        Row {
            anchors.horizontalCenter: parent.horizontalCenter
            spacing: 8
            ProfileChip { symbol: "person.badge.gearshape.fill"; text: Wording.counted(page.personnel.agents.agents.length, "agent") }
            ProfileChip { symbol: "person.fill"; text: Wording.counted(page.personnel.people.people.length, "human") }
            ProfileChip { symbol: "folder.and.person.fill"; text: Wording.counted(page.personnel.teams.teams.length, "team") }
        }
        Row {
            anchors.horizontalCenter: parent.horizontalCenter
            topPadding: 6
            spacing: 10
            PageButton { symbol: "plus"; text: "Add Agent"; onClicked: page.wantsAgent() }
            PageButton { symbol: "plus"; text: "Add Human"; onClicked: page.wantsHuman() }
            PageButton { symbol: "plus"; text: "Create Team"; onClicked: page.wantsTeam() }
        }
    }
}
