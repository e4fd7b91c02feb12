import QtQuick
import QtQuick.Layouts
import Pellar.Chat
import Pellar.Shared
import Pellar.Themes

// The main chat with an agent, under a line that says who it is.
FocusScope {
    id: pane

    required property var agent
    required property Conversation chat
    required property RightSidebarSwitch sidebar

    signal closed()

    Item {
        id: bar
        width: parent.width
        height: 44
        RowLayout {
            anchors { fill: parent; leftMargin: 14; rightMargin: 10 }
            spacing: 9
            AgentPicture { agent: pane.agent; side: 26 }
            Words { Layout.maximumWidth: bar.width / 2; text: pane.agent.name; font { pixelSize: 14; weight: Font.DemiBold } }
            Words { Layout.fillWidth: true; text: pane.agent.role; font.pixelSize: 12; color: Theme.secondary }
            StripButton { symbol: "xmark.circle.fill"; size: 15; help: "Close the chat with " + pane.agent.name; onClicked: pane.closed() }
            StripButton {
                Layout.leftMargin: -9
                symbol: "sidebar.right"
                isLit: pane.sidebar.isShown
                help: isLit ? "Hide the right sidebar" : "Show the right sidebar"
                onClicked: pane.sidebar.toggle()
            }
        }
        Rectangle { anchors.bottom: parent.bottom; width: parent.width; height: 1; color: Theme.primary(0.14) }
    }
    ChatScreen {
        anchors { top: bar.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        chat: pane.chat
        isEmbedded: true
        focus: true
    }
}
