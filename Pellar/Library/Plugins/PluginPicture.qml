import QtQuick
import Pellar.Library
import Pellar.Shared
import Pellar.Themes

// The picture of a skill, a connector or a blueprint, wherever one is listed.
ProfilePicture {
    id: picture

    required property var plugin

    handle: plugin.name
    corner: 0.26 * side
    isGrey: plugin.isBuiltIn

    Symbol {
        anchors.centerIn: parent
        name: PluginKinds.symbols[picture.plugin.kind]
        size: 0.42 * picture.side
        weight: Font.Medium
        color: "white"
    }
}
