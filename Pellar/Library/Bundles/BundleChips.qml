import QtQuick
import Pellar.Themes

// What is to know about a document or a bundle, as small marks one beside the other.
Flow {
    id: flow

    property var chips: []

    spacing: 6

    Repeater {
        model: flow.chips
        Rectangle {
            id: chip

            required property var modelData
            readonly property color tint: [Theme.secondary, Theme.accentInk, Theme.amber, Theme.redInk][modelData.tint]

            width: Math.min(words.x + words.implicitWidth + 9, flow.width)
            height: 22
            radius: 11
            color: modelData.tint === 0 ? Theme.primary(0.07) : Qt.alpha(tint, 0.14)
            Accessible.role: Accessible.StaticText
            Accessible.name: modelData.words

            Symbol { id: symbol; x: 9; anchors.verticalCenter: parent.verticalCenter; name: chip.modelData.symbol; size: 10; weight: Font.DemiBold; color: chip.tint }
            Words {
                id: words
                x: 14 + symbol.width
                width: parent.width - x - 9
                anchors.verticalCenter: parent.verticalCenter
                text: chip.modelData.words
                font { pixelSize: 12; weight: Font.Medium }
                color: chip.tint
            }
        }
    }
}
