import QtQuick
import Pellar.Made
import Pellar.Themes

// The picture of a made thing, or the symbol of its kind until there is one.
Item {
    id: look

    required property var artifact // an Artifact
    property int side: 240 // how large the picture is needed
    property bool isSmall
    property real radius
    property alias isFlatBelow: picture.isFlatBelow
    property var revision: artifact.at // another value looks whether the file has changed
    readonly property bool isPage: /\.html?$/i.test(artifact.file)
    readonly property bool fills: isPage || [ArtifactKind.Image, ArtifactKind.Video, ArtifactKind.Film, ArtifactKind.Animation].includes(artifact.kind)

    Accessible.ignored: true

    Rectangle { anchors.fill: parent; radius: look.radius; color: Theme.primary(0.06) }
    FileLook {
        id: picture
        anchors { fill: parent; margins: look.fills ? 0 : look.isSmall ? 2 : 10 }
        file: look.artifact.file
        edge: look.side
        revision: look.revision
        fills: look.fills
        grows: false
        startsAtCorner: look.isPage
        radius: look.fills ? look.radius : 0
    }
    Symbol {
        anchors.centerIn: parent
        visible: !picture.isThere
        name: look.artifact.symbol
        size: look.isSmall ? 15 : look.side / 6
        weight: Font.Light
        color: Theme.tertiary
    }
    PlayBadge { anchors { right: parent.right; bottom: parent.bottom; margins: 6 } visible: look.artifact.isPlayed && !look.isSmall }
}
