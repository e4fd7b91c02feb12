import QtQuick
import Pellar.Shared
import Pellar.Themes

// The picture of somebody: the first letter of their name.
ProfilePicture {
    id: picture

    required property string name

    Words {
        anchors.centerIn: parent
        text: ProfileLook.initial(picture.name)
        color: "white"
        font.pixelSize: 0.44 * picture.side
        font.weight: Font.DemiBold
        Accessible.ignored: true
    }
}
