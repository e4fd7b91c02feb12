import QtQuick
import Pellar.AIs
import Pellar.Kit
import Pellar.Themes

// A large card for one source of AI. Under the pointer it lights up, and tiles fan out above it.
Press {
    id: card

    property bool isLocal
    readonly property bool isLit: isUnderPointer
    readonly property color tint: isLocal ? Theme.mint : Theme.orange
    readonly property int response: Motion.isReduced ? Motion.small : 380

    text: isLocal ? "Local AI" : "Remote AI"
    help: isLocal ? "Free. Private. On this " + Wording.machine + "." : "Use Existing AI Provider"
    Accessible.description: help + ". " + cons.text
    corner: 17
    z: isLit ? 1 : 0
    transformOrigin: Item.Top
    scale: isLit && !Motion.isReduced ? 1.03 : 1
    Behavior on scale { Spring { response: card.response } }

    contentItem: Item {
        implicitHeight: 96 + Math.max(146, words.height + 36)
        Artwork {
            width: parent.width
            height: 96
            radius: 17
            flatEdges: Qt.BottomEdge
            name: card.isLocal ? "AIs/AISetupLocal" : "AIs/AISetupRemote"
        }
        Column {
            id: words
            x: 18
            y: 96 + 18
            width: parent.width - 36
            spacing: 12
            Item {
                width: parent.width
                height: title.height
                Words { id: title; text: card.text; font { pixelSize: 23; weight: Font.Medium } }
                Symbol {
                    anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                    name: "chevron.right"
                    weight: Font.DemiBold
                    color: Theme.secondary
                }
            }
            Words { width: parent.width; text: card.help; color: Qt.alpha(Theme.ink, 0.8) }
            Words {
                id: cons
                width: parent.width
                text: card.isLocal ? "Cons: Very Slow. Less Intelligent." : "Cons: External Accounts. Fees."
                font.pixelSize: 12
                color: Qt.alpha(Theme.ink, 0.72)
                wrapMode: Text.Wrap
            }
        }
    }
    background: Item {
        AISourceTiles { width: parent.width; isLocal: card.isLocal; isOut: card.isLit; response: card.response }
        Plate { anchors.fill: parent; radius: 17; fill: Theme.values.ground.colour }
        Plate {
            anchors.fill: parent
            radius: 17
            isDiagonal: true
            fill: Theme.ramp(Qt.alpha(card.tint, 0.22), Qt.alpha(card.tint, 0.06))
            line: Qt.alpha(card.tint, 0.4)
        }
        Plate {
            anchors.fill: parent
            opacity: card.isLit ? 1 : 0
            radius: 17
            line: Qt.alpha(card.tint, 0.75)
            shadow: Qt.alpha(card.tint, 0.24)
            shadowRadius: 18
            shadowY: 8
            Behavior on opacity { Fade { response: card.response } }
        }
    }
}
