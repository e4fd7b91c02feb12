import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// The user's usual default models work again: they take their place back, or the backups keep it.
ChatCard {
    id: card

    property var asked // a DefaultsBack

    signal settled(bool switchesBack)

    symbol: "arrow.uturn.backward.circle"
    title: asked.title
    detail: "AI Models"

    Words { width: parent.width; wrapMode: Text.Wrap; lineHeight: 1.15; font.pixelSize: 12; color: Theme.secondary; text: card.asked.advice }
    Flow {
        width: parent.width
        topPadding: 2
        spacing: 8
        PushButton { text: card.asked.switching; isProminent: true; onClicked: card.settled(true) }
        PushButton { text: card.asked.keeping; onClicked: card.settled(false) }
    }
}
