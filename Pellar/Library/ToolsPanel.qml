import QtQuick
import Pellar.Library
import Pellar.Shared
import Pellar.Themes

// Says what the tools are, while none of them is open.
Item {
    Column {
        anchors.centerIn: parent
        width: parent.width - 48
        spacing: 14
        Symbol { anchors.horizontalCenter: parent.horizontalCenter; name: "wrench.and.screwdriver.fill"; size: 44; weight: Font.Light; color: Theme.tertiary }
        Words {
            anchors.horizontalCenter: parent.horizontalCenter
            text: "Tools"
            font { pixelSize: 26; weight: Font.DemiBold }
            Accessible.role: Accessible.Heading
            Accessible.name: text
        }
        Words {
            anchors.horizontalCenter: parent.horizontalCenter
            width: Math.min(parent.width, 400)
            horizontalAlignment: Text.AlignHCenter
            text: "What your agents work with: the plugins that add to what they can do, and the knowledge they can draw on. They're listed in the sidebar, under Plugins and Knowledge."
            color: Theme.secondary
            wrapMode: Text.Wrap
        }
        Flow {
            anchors.horizontalCenter: parent.horizontalCenter
            width: Math.min(parent.width, 480)
            spacing: 8
            Repeater {
                model: PluginKinds.many
                delegate: ProfileChip { required property int index; required property string modelData; symbol: PluginKinds.symbols[index]; text: modelData }
            }
            ProfileChip { symbol: "books.vertical.fill"; text: "Knowledge" }
        }
    }
}
