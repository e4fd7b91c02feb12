import QtQuick
import Pellar.Shared
import Pellar.Themes

// The picture of a project, wherever one is listed. It is never a circle.
ProfilePicture {
    id: picture

    required property var project

    handle: project.handle
    corner: 0.26 * side

    Symbol { anchors.centerIn: parent; name: "folder.fill"; size: 0.42 * picture.side; weight: Font.Medium; color: "white" }
}
