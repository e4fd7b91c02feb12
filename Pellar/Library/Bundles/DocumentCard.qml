import QtQuick
import Pellar.Kit
import Pellar.Themes

// A document on the front page of its bundle.
Press {
    id: card

    required property var entry // a BundleEntry

    text: entry.title
    corner: 10
    Accessible.description: [entry.type, entry.isDraft ? "Draft" : "", entry.description].filter(words => words !== "").join(", ")

    contentItem: Item {
        implicitHeight: words.height + 22
        Symbol { x: 13; y: 13; width: 18; name: "doc.text"; size: 13; weight: Font.Medium; color: Theme.secondary }
        Column {
            id: words
            x: 42
            y: 11
            width: parent.width - x - 37
            spacing: 3
            Row {
                width: parent.width
                spacing: 8
                Words {
                    id: title
                    width: Math.min(implicitWidth, parent.width - (type.visible ? type.width + 8 : 0) - (dot.visible ? 14 : 0))
                    text: card.entry.title
                    font { pixelSize: 14; weight: Font.DemiBold }
                }
                Words {
                    id: type
                    visible: text !== ""
                    anchors.baseline: title.baseline
                    width: Math.min(implicitWidth, parent.width / 3)
                    text: card.entry.type
                    font.pixelSize: 11
                    color: Theme.tertiary
                }
                DraftDot { id: dot; visible: card.entry.isDraft; anchors.verticalCenter: title.verticalCenter }
            }
            Words {
                width: parent.width
                visible: text !== ""
                text: card.entry.description
                color: Theme.secondary
                wrapMode: Text.Wrap
                maximumLineCount: 2
                elide: Text.ElideRight
            }
        }
        Symbol {
            anchors { right: parent.right; rightMargin: 13 }
            y: 15
            name: "chevron.right"
            size: 10
            weight: Font.DemiBold
            color: Theme.tertiary
        }
    }
    background: Box { radius: 10; fill: Theme.primary(card.isUnderPointer ? 0.09 : 0.05); line: Theme.primary(0.07) }
}
