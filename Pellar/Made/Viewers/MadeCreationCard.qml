import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// One creation that a chat worked on, with all that was made for it: one thing large, and a strip with the others.
Rectangle {
    id: card

    required property var listing // a MadeListing with a creation
    property MadeShown shown: null // the chat's place for the page of a made thing
    readonly property var creation: listing.creation
    readonly property MadeThings things: MadeThings { listing: card.listing; artifacts: card.shown?.artifacts ?? null }
    readonly property var thing: things.shown
    readonly property int revision: shown?.artifacts.readings ?? 0
    readonly property bool isOnShow: shown?.artifact !== undefined && thing !== undefined && shown.artifact.id === thing.artifact.id

    function look() {
        if (shown)
            shown.open(thing.artifact)
        else
            Previews.show(thing.file.content, thing.file.name)
    }

    visible: thing !== undefined
    implicitHeight: thing ? content.height + 20 : 0
    radius: 10
    color: Theme.primary(0.045)
    border.color: Theme.primary(0.09)

    MadeFileActions { id: hand; content: card.thing?.dragged ?? ""; name: card.thing && !card.thing.isPiece ? card.thing.file.name : "" }

    Loader {
        id: content
        x: 10
        y: 10
        width: parent.width - 20
        active: card.thing !== undefined
        sourceComponent: Column {
            spacing: 8

            Item {
                width: parent.width
                height: 30
                Accessible.role: Accessible.StaticText
                Accessible.name: title.text + ", " + stage.text

                Rectangle {
                    anchors.verticalCenter: parent.verticalCenter
                    width: 26
                    height: 26
                    radius: 7
                    color: Theme.primary(0.07)
                    Symbol { anchors.centerIn: parent; name: card.creation.symbol; size: 12; weight: Font.Medium; color: Theme.secondary }
                }
                Column {
                    anchors { left: parent.left; leftMargin: 34; right: parent.right; verticalCenter: parent.verticalCenter }
                    spacing: 1
                    Words { id: title; width: parent.width; text: card.creation.title; elide: Text.ElideMiddle; font { pixelSize: 12; weight: Font.DemiBold } }
                    Words {
                        id: stage
                        width: parent.width
                        text: card.creation.kindTitle + " · " + (card.creation.progress || "Finished")
                        font.pixelSize: 11
                        color: Theme.secondary
                    }
                }
            }
            Press {
                width: parent.width
                height: width * 3 / 4
                corner: 8
                text: "Details of " + card.thing.title
                help: "Show more about " + card.thing.title
                onClicked: card.look()
                MadeDrag { actions: hand; enabled: hand.content !== "" }
                contentItem: Item {
                    ArtifactLook { anchors.fill: parent; artifact: card.thing.artifact; side: 240; radius: 8; revision: card.revision }
                    Rectangle {
                        anchors.fill: parent
                        radius: 8
                        color: "transparent"
                        border { width: card.isOnShow ? 2 : 1; color: card.isOnShow ? Theme.accent : Theme.primary(0.14) }
                    }
                }
            }
            Item {
                width: parent.width
                height: 14
                visible: card.things.count > 1
                Words {
                    anchors { left: parent.left; right: place.left; rightMargin: 10; verticalCenter: parent.verticalCenter }
                    text: card.thing.isPiece ? "Finished" : card.thing.title
                    elide: Text.ElideMiddle
                    font { pixelSize: 11; weight: Font.Medium }
                }
                Words {
                    id: place
                    anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                    text: card.things.place + " of " + card.things.count
                    font.pixelSize: 11
                    color: Theme.secondary
                }
            }
            Loader {
                width: parent.width
                active: card.things.count > 1
                visible: active
                sourceComponent: MadeThingsRow { things: card.things; preview: Qt.size(46, 35); hasNames: false; revision: card.revision }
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
}
