import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// One made thing in a grid. All tiles are of one height: what a site is started with takes room from its picture.
Item {
    id: tile

    required property var artifact // an Artifact
    property var site // undefined for what no browser shows
    property date now: new Date()
    property var revision: artifact.at
    readonly property bool isUnderPointer: hover.hovered

    signal opened()
    signal started()
    signal stopped()
    signal browsed()

    implicitHeight: bar.y + bar.height

    HoverHandler { id: hover }
    Rectangle { anchors.fill: parent; radius: 10; color: Theme.primary(0.05) }
    Press {
        id: face
        width: parent.width
        corner: 10
        text: tile.artifact.kindTitle + ": " + tile.artifact.title
        help: tile.artifact.id
        Accessible.description: "" // where it lies is long
        onClicked: tile.opened()
        contentItem: Item {
            implicitHeight: look.height + words.height + 16
            ArtifactLook { id: look; width: parent.width; height: width * 3 / 4 - bar.height; artifact: tile.artifact; revision: tile.revision; radius: 10; isFlatBelow: true }
            Column {
                id: words
                x: 10
                y: look.height + 8
                width: parent.width - 20
                spacing: 3
                Words { width: parent.width; text: tile.artifact.title; elide: Text.ElideMiddle; font { pixelSize: 12; weight: Font.DemiBold } }
                MadeCaption {
                    width: parent.width
                    isRunning: tile.site?.isRunning ?? false
                    text: MadeText.ofTile(tile.artifact, tile.site, tile.now)
                    font.pixelSize: 10
                }
            }
        }
        DraggableFile { file: tile.artifact.dragged }
    }
    Loader {
        id: bar
        x: 10
        y: face.height
        active: tile.site !== undefined
        height: active ? 33 : 0
        sourceComponent: SiteControls {
            site: tile.site
            onStarted: tile.started()
            onStopped: tile.stopped()
            onBrowsed: tile.browsed()
        }
    }
    Rectangle {
        anchors.fill: parent
        radius: 10
        color: "transparent"
        border.color: tile.isUnderPointer ? Theme.accent : Theme.primary(0.14)
        Behavior on border.color { Fade { response: Motion.small } }
    }
}
