import QtQuick
import QtQuick.Layouts
import Pellar.Browser
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// The chat beside the page, whose agent sees and works the tabs.
SidebarSurface {
    id: panel

    required property Browser browser

    signal hidden()

    radius: 12

    RowLayout {
        id: heading
        anchors { left: parent.left; leftMargin: 14; right: parent.right; rightMargin: 8 }
        height: 40
        spacing: 6
        Symbol { name: "bubble.left.and.text.bubble.right"; size: 13; weight: Font.DemiBold }
        Words { Layout.fillWidth: true; text: "Pellar"; font { pixelSize: 13; weight: Font.DemiBold } }
        PanelIconButton { symbol: "square.and.pencil"; help: "New chat"; onClicked: panel.browser.beginChat(true) }
        PanelIconButton { symbol: "xmark"; help: "Hide the chat"; onClicked: panel.hidden() }
    }
    Rectangle { id: line; anchors.top: heading.bottom; width: parent.width; height: 1; color: Theme.primary(0.14) }
    Repeater { // each chat has a screen of its own
        model: panel.browser.chat ? [panel.browser.chat] : []
        delegate: ChatScreen {
            required property Conversation modelData
            anchors { top: line.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
            chat: modelData
            isEmbedded: true
        }
    }
}
