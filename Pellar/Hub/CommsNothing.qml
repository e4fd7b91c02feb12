import QtQuick
import Pellar.Shared
import Pellar.Themes

// Stands in the hub while no agent is chosen.
Item {
    id: page

    property int agents

    Column {
        anchors.centerIn: parent
        width: Math.min(400, parent.width - 48)
        spacing: 14
        Symbol { anchors.horizontalCenter: parent.horizontalCenter; name: "bubble.left.and.bubble.right.fill"; size: 44; weight: Font.Light; color: Theme.tertiary }
        Words { anchors.horizontalCenter: parent.horizontalCenter; text: "Communications"; font { pixelSize: 26; weight: Font.DemiBold } }
        Words {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            wrapMode: Text.Wrap
            text: "Choose an agent on the left to chat with it. Your main chat with it comes up here, ready to be typed in; choose it again, or close the chat, to come back."
            color: Theme.secondary
        }
        ProfileChip {
            anchors.horizontalCenter: parent.horizontalCenter
            symbol: "person.badge.gearshape.fill"
            text: Wording.counted(page.agents, "agent")
        }
    }
}
