import QtQuick
import Pellar.Themes

// Three tiles that sum a source of AI up. They come out from behind its card.
Item {
    id: tiles

    property bool isLocal
    property bool isOut
    property int response

    height: 114
    y: isOut || Motion.isReduced ? -94 : 0
    opacity: isOut ? 1 : 0
    Behavior on y { Spring { response: tiles.response } }
    Behavior on opacity { Fade { response: tiles.response } }

    Repeater {
        model: tiles.isLocal
            ? [{ title: "Private", colour: Theme.teal, symbol: "lock.shield.fill" }, { title: "No cost", colour: Theme.mint, words: "$0" },
                { title: "Open source", colour: Theme.cyan, symbol: "chevron.left.forwardslash.chevron.right" }]
            : [{ title: "OpenAI", colour: Theme.teal }, { title: "Anthropic", colour: Theme.orange }, { title: "Google", colour: Theme.purple }]
        delegate: Plate {
            id: tile
            required property var modelData
            required property int index

            x: (tiles.width - width) / 2 + (index - 1) * 86
            width: 82
            height: 114
            transformOrigin: Item.Bottom
            rotation: tiles.isOut && !Motion.isReduced ? (index - 1) * 7 : 0
            Behavior on rotation { Spring { response: tiles.response } }
            radius: 11
            fill: Theme.values.ground.colour

            Plate {
                anchors.fill: parent
                radius: 11
                isDiagonal: true
                fill: Theme.ramp(Qt.alpha(tile.modelData.colour, 0.22), Qt.rgba(1, 1, 1, 0.035))
                line: Qt.rgba(1, 1, 1, 0.22)
            }
            Plate {
                x: 22
                y: 10
                width: 38
                height: 38
                radius: 19
                isDiagonal: true
                fill: Theme.ramp(Qt.alpha(tile.modelData.colour, 0.95), Qt.alpha(tile.modelData.colour, 0.35))
                line: Qt.rgba(1, 1, 1, 0.3)
                shadow: Qt.alpha(tile.modelData.colour, 0.35)
                shadowRadius: 8
                shadowY: 3
                Loader {
                    anchors.centerIn: parent
                    sourceComponent: tile.modelData.symbol ? symbol : tile.modelData.words ? words : mark
                }
            }
            Words {
                x: 10
                y: 56
                width: 62
                height: 26
                horizontalAlignment: Text.AlignHCenter
                text: tile.modelData.title
                font { pixelSize: 10; weight: Font.Medium }
                renderType: Text.QtRendering // it is turned
                wrapMode: Text.Wrap
            }
            Component { id: symbol; Symbol { name: tile.modelData.symbol; size: 18; weight: Font.DemiBold; color: "white" } }
            Component { id: words; Words { text: tile.modelData.words; font { pixelSize: 19; weight: Font.Bold } color: "white" } }
            Component { id: mark; ProviderMark { width: 22; height: 22; provider: tile.modelData.title; color: "white" } }
        }
    }
}
