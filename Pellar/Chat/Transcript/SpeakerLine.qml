import QtQuick
import Pellar.Shared
import Pellar.Themes

// Who speaks from here on, in a chat of several agents.
Row {
    id: speaker

    property string handle
    property var agent // undefined when the chat doesn't know it

    spacing: 7
    Accessible.role: Accessible.StaticText
    Accessible.name: (agent?.name ?? handle) + " says"

    Loader {
        active: speaker.agent !== undefined
        visible: active
        sourceComponent: AgentPicture { agent: speaker.agent; side: 20; corner: 6 }
    }
    Words { anchors.verticalCenter: parent.verticalCenter; text: speaker.agent?.name ?? "@" + speaker.handle; font { pixelSize: 12; weight: Font.DemiBold } }
    Words { anchors.verticalCenter: parent.verticalCenter; visible: speaker.agent !== undefined; text: "@" + speaker.handle; font.pixelSize: 11; color: Theme.secondary }
}
