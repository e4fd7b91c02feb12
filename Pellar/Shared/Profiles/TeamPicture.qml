import QtQuick
import Pellar.Shared
import Pellar.Themes

// The picture of a team, wherever one is listed.
ProfilePicture {
    id: picture

    required property var team

    handle: team.handle

    Symbol { anchors.centerIn: parent; name: "folder.and.person.fill"; size: 0.36 * picture.side; weight: Font.Medium; color: "white" }
}
