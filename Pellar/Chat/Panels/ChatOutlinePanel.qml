import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// The outline of a chat, in a panel that stands at the chat's left edge.
Plate {
    id: panel

    required property Conversation chat

    signal opened(int entry)
    signal closed()

    radius: 14
    flatEdges: Qt.LeftEdge
    fill: Theme.bar
    isAcross: true
    line: Theme.primary(0.14)
    shadow: Theme.isLight ? "transparent" : Qt.rgba(0, 0, 0, 0.3)
    shadowRadius: 10
    shadowX: 4

    MouseArea { anchors.fill: parent; hoverEnabled: true; onWheel: { } } // nothing reaches the chat below
    SubtabNotch {
        width: parent.width
        height: 42
        leading: tab.x
        trailing: tab.x + tab.width
        headroom: 8
        radius: 10
        flare: 10
        line: Theme.primary(0.14)
    }
    Row {
        id: tab
        x: 12
        y: 8
        height: 34
        leftPadding: 13
        rightPadding: 13
        spacing: 7
        Symbol { anchors.verticalCenter: parent.verticalCenter; name: "list.bullet"; size: 12; weight: Font.Medium; color: title.color }
        Words {
            id: title
            anchors.verticalCenter: parent.verticalCenter
            text: "Outline"
            font { pixelSize: 12; weight: Font.DemiBold }
            color: Qt.alpha(Theme.ink, 0.95)
        }
    }
    Press {
        x: parent.width - width - 10
        y: 8
        help: "Close the outline"
        corner: 13
        contentItem: Item {
            implicitWidth: 26
            implicitHeight: 26
            Symbol { anchors.centerIn: parent; name: "xmark.circle.fill"; size: 15; color: Qt.alpha(Theme.ink, 0.55) }
        }
        onClicked: panel.closed()
    }
    ChatOutline {
        anchors { fill: parent; topMargin: 42 }
        chat: panel.chat
        onOpened: entry => panel.opened(entry)
    }
}
