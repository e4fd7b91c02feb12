import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// One made thing as a line of a list.
Rectangle {
    id: row

    required property var artifact // an Artifact
    property var site // undefined for what no browser shows
    property date now: new Date()
    property var revision: artifact.at

    signal opened()
    signal started()
    signal stopped()
    signal browsed()

    implicitHeight: 52
    color: Theme.primary(hover.hovered ? 0.06 : 0)
    Behavior on color { Fade { response: Motion.small } }

    HoverHandler { id: hover }
    Press {
        x: 18
        width: controls.x - 10 - x
        height: parent.height
        text: row.artifact.kindTitle + ": " + row.artifact.title
        help: row.artifact.id
        Accessible.description: "" // where it lies is long
        onClicked: row.opened()
        contentItem: Item {
            ArtifactLook {
                id: look
                anchors.verticalCenter: parent.verticalCenter
                width: 46
                height: 36
                artifact: row.artifact
                revision: row.revision
                side: 96
                isSmall: true
                radius: 6
            }
            Rectangle { anchors.fill: look; radius: 6; color: "transparent"; border.color: Theme.primary(0.14) }
            Column {
                anchors { left: look.right; leftMargin: 12; right: date.left; rightMargin: 12; verticalCenter: parent.verticalCenter }
                spacing: 2
                Words { width: parent.width; text: row.artifact.title; elide: Text.ElideMiddle; font.weight: Font.Medium }
                MadeCaption {
                    width: parent.width
                    isRunning: row.site?.isRunning ?? false
                    text: MadeText.ofRow(row.artifact, row.site)
                    font.pixelSize: 11
                }
            }
            Words {
                id: date
                anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                text: row.artifact.progress !== "" ? "In progress" : MadeText.when(row.artifact.at, row.now)
                font.pixelSize: 11
                color: Theme.secondary
            }
        }
        DraggableFile { file: row.artifact.dragged }
    }
    Loader {
        id: controls
        anchors { right: chevron.left; rightMargin: 10; verticalCenter: parent.verticalCenter }
        active: row.site !== undefined
        sourceComponent: SiteControls {
            site: row.site
            spacing: 10
            onStarted: row.started()
            onStopped: row.stopped()
            onBrowsed: row.browsed()
        }
    }
    Symbol {
        id: chevron
        anchors { right: parent.right; rightMargin: 18; verticalCenter: parent.verticalCenter }
        name: "chevron.right"
        size: 10
        weight: Font.DemiBold
        color: Theme.tertiary
    }
}
