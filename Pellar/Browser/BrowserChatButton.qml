import QtQuick
import Pellar.Kit
import Pellar.Themes

// Shows and hides the chat beside the page.
Press {
    id: button

    property bool isLit

    help: isLit ? "Hide the chat" : "Chat with Pellar about this page"
    corner: 7
    contentItem: Item {
        implicitWidth: 28
        implicitHeight: 24
        Symbol {
            anchors.centerIn: parent
            name: button.isLit ? "bubble.left.and.text.bubble.right.fill" : "bubble.left.and.text.bubble.right"
            size: 11
            weight: Font.Medium
            color: button.isLit ? Theme.accentInk : Theme.primary(0.8)
        }
    }
    background: Box { fill: Theme.primary(button.isLit ? 0.14 : button.isUnderPointer ? 0.12 : 0.07); line: Theme.primary(0.1) }
}
