import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// Stands on the projects page while none is chosen.
Item {
    id: page

    property int projects

    signal wantsProject()

    Column {
        anchors.centerIn: parent
        width: Math.min(parent.width - 48, 560)
        spacing: 14

        Symbol { anchors.horizontalCenter: parent.horizontalCenter; name: "folder.fill"; size: 44; weight: Font.Light; color: Theme.tertiary }
        Words { anchors.horizontalCenter: parent.horizontalCenter; text: "Projects"; font { pixelSize: 26; weight: Font.DemiBold } }
        Words {
            anchors.horizontalCenter: parent.horizontalCenter
            width: Math.min(400, parent.width)
            text: "Larger pieces of work, each with a goal, its own files, and the agents, humans and teams on it. Choose one in the sidebar to see it; choose it again to come back here."
            color: Theme.secondary
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
        }
        ProfileChip {
            anchors.horizontalCenter: parent.horizontalCenter
            symbol: "folder"
            text: Wording.counted(page.projects, "project")
        }
        Row {
            anchors.horizontalCenter: parent.horizontalCenter
            topPadding: 6
            PageButton { symbol: "plus"; text: "Add Project"; onClicked: page.wantsProject() }
        }
    }
}
