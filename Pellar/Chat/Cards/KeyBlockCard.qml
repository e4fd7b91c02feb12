import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// Which models can't be used now, and what could stand in for them.
ChatCard {
    id: card

    property var block // a KeyBlock

    signal use(var row)
    signal closed()

    component Advice: Words { width: parent.width; wrapMode: Text.Wrap; lineHeight: 1.15; font.pixelSize: 12; color: Theme.secondary }
    component UseButton: PushButton {
        property var row
        text: row.useTitle
        visible: text !== ""
        isProminent: true
        onClicked: card.use(row)
    }

    readonly property var only: block.rows.length === 1 ? block.rows[0] : null

    symbol: "key.slash"
    title: block.title

    Advice { visible: card.only !== null; text: card.only?.advice ?? "" }
    Repeater {
        model: card.only ? [] : card.block.rows
        Rectangle {
            id: box
            required property var modelData
            width: parent.width
            height: about.height + 20
            radius: 8
            color: Theme.primary(0.05)
            Column {
                id: about
                x: 10
                y: 10
                width: parent.width - 20
                spacing: 8
                Row {
                    spacing: 6
                    Symbol { anchors.verticalCenter: parent.verticalCenter; name: box.modelData.symbol; size: 12 }
                    Words { text: box.modelData.heading; font { pixelSize: 12; weight: Font.DemiBold } }
                }
                Advice { text: box.modelData.advice }
                UseButton { row: box.modelData }
            }
        }
    }
    Flow {
        width: parent.width
        topPadding: 2
        spacing: 8
        Loader { active: card.only !== null && card.only.useTitle !== ""; visible: active; sourceComponent: UseButton { row: card.only } }
        PushButton { text: card.block.closing; onClicked: card.closed() }
    }
}
