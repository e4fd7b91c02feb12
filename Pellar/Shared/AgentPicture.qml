import QtQuick
import Pellar.Shared
import Pellar.Themes

// The picture of an agent, wherever one is listed or speaks.
ProfilePicture {
    id: picture

    required property var agent

    handle: agent.handle

    Words {
        anchors.centerIn: parent
        text: ProfileLook.initial(picture.agent.name)
        color: "white"
        font.pixelSize: 0.44 * picture.side
        font.weight: Font.DemiBold
    }
}
