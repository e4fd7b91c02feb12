import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// What one turn of a chat made: one thing large, and a strip with the others.
Item {
    id: card

    required property var made // a ChatMade
    property MadeShown shown: null // the chat's place for the page of a made thing
    readonly property var thing: turn.shown
    readonly property int revision: shown?.artifacts.readings ?? 0
    readonly property bool hasStrip: turn.count > 1

    function look() {
        if (shown && !Previews.canShow(thing.file.content))
            shown.open(thing.artifact)
        else
            Previews.show(thing.file.content, thing.file.name)
    }

    implicitHeight: thing ? content.height + 24 : 0
    visible: thing !== undefined

    MadeThings { id: turn; made: card.made; artifacts: card.shown?.artifacts ?? null }
    MadeFileActions { id: hand; content: card.thing?.dragged ?? ""; name: card.thing && !card.thing.isPiece ? card.thing.file.name : "" }

    Rectangle { anchors.fill: parent; radius: 12; color: Theme.primary(0.045); border.color: Theme.primary(0.09) }
    Loader {
        id: content
        x: 12
        y: 12
        width: parent.width - 24
        active: card.thing !== undefined
        sourceComponent: Column {
            spacing: 10

            Item {
                width: parent.width
                height: 36
                Accessible.role: Accessible.StaticText
                Accessible.name: card.thing.title + ", " + card.thing.caption
                MadeDrag { actions: hand; enabled: hand.content !== "" }

                Rectangle {
                    anchors.verticalCenter: parent.verticalCenter
                    width: 32
                    height: 32
                    radius: 8
                    color: Theme.primary(0.07)
                    Symbol { anchors.centerIn: parent; name: card.thing.artifact.symbol; size: 14; weight: Font.Medium; color: Theme.secondary }
                }
                Column {
                    anchors { left: parent.left; leftMargin: 44; right: place.left; rightMargin: 12; verticalCenter: parent.verticalCenter }
                    spacing: 2
                    Words { width: parent.width; text: card.thing.title; elide: Text.ElideMiddle; font { pixelSize: 14; weight: Font.Medium } }
                    Words { width: parent.width; text: card.thing.caption; font.pixelSize: 12; color: Theme.secondary }
                }
                Words {
                    id: place
                    anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                    text: card.hasStrip ? turn.place + " of " + turn.count : ""
                    font.pixelSize: 11
                    color: Theme.secondary
                }
            }
            Item {
                width: parent.width
                height: card.hasStrip ? 300 : look.height
                Loader {
                    id: look
                    width: parent.width
                    anchors.verticalCenter: parent.verticalCenter
                    sourceComponent: card.thing.file.kind === MadeFileKind.Document ? paper : media
                }
            }
            Loader {
                width: parent.width
                active: card.hasStrip
                visible: active
                sourceComponent: MadeThingsRow { things: turn; revision: card.revision }
            }
            MadeActionsBar {
                width: parent.width
                file: card.thing.file
                tool: card.thing.tool
                artifact: card.thing.isPiece ? card.thing.artifact : undefined
                shown: card.shown
            }
        }
    }

    Component {
        id: media
        MadeFileView { file: card.thing.file; tool: card.thing.tool; shown: card.shown; most: card.hasStrip ? 300 : 380; isCentered: card.hasStrip }
    }
    Component {
        id: paper
        Press {
            corner: 8
            text: "Look at " + card.thing.title
            help: "Look at " + card.thing.file.name
            onClicked: card.look()
            contentItem: ArtifactLook {
                implicitHeight: card.hasStrip ? 300 : 240
                artifact: card.thing.artifact
                side: 420
                radius: 8
                revision: card.revision
            }
            MadeDrag { actions: hand; enabled: hand.content !== "" }
        }
    }
}
