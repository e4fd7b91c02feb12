import QtQuick
import Pellar.Markdown
import Pellar.Themes

// The frame of the cards in a chat: a symbol, a title with a line under it, a mark at the end, and below them what the card is about.
Item {
    id: card

    property string symbol
    property string title
    property string detail
    property string exactly // what only a screen reader adds to them
    property Component mark: null
    default property alias below: content.data

    implicitHeight: all.height + 24

    CardGround { anchors.fill: parent }
    Column {
        id: all
        x: 12
        y: 12
        width: parent.width - 24
        spacing: 10

        Item {
            width: parent.width
            height: Math.max(32, words.height)
            Accessible.role: Accessible.StaticText
            Accessible.name: card.detail ? card.title + ", " + card.detail : card.title
            Accessible.description: card.exactly

            CardTile { anchors.verticalCenter: parent.verticalCenter; symbol: card.symbol }
            Column {
                id: words
                x: 44
                anchors.verticalCenter: parent.verticalCenter
                width: parent.width - x - (end.item ? end.width + 8 : 0)
                spacing: 2
                Words { width: parent.width; text: card.title; wrapMode: Text.Wrap; font { pixelSize: 14; weight: Font.Medium } }
                ShortText {
                    width: parent.width
                    visible: text !== ""
                    text: card.detail
                    lines: 3
                    font.pixelSize: 12
                    color: Theme.secondary
                }
            }
            Loader { id: end; anchors { right: parent.right; verticalCenter: parent.verticalCenter } sourceComponent: card.mark }
        }
        Column { id: content; width: parent.width; spacing: 10; visible: children.length > 0 }
    }
}
