import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// How long an agent thought, and what it thought when the line is open.
Column {
    id: line

    property string label
    property string text
    property bool isOpen

    signal toggled()

    spacing: 8

    Press {
        id: head
        text: line.label
        Accessible.description: line.isOpen ? "Hides the thinking" : "Shows the thinking"
        onClicked: line.toggled()
        contentItem: Row {
            spacing: 5
            Words {
                text: line.label
                color: head.isUnderPointer || line.isOpen ? Theme.ink : Theme.secondary
                Behavior on color { Fade { response: Motion.small } }
            }
            Chevron { anchors.verticalCenter: parent.verticalCenter; isOpen: line.isOpen; color: parent.children[0].color }
        }
    }
    Loader {
        width: parent.width
        active: line.isOpen
        visible: active
        sourceComponent: Item {
            implicitHeight: words.height
            opacity: 0
            Component.onCompleted: opacity = 1
            Behavior on opacity { Fade { response: Motion.small } }
            Rectangle { width: 3; height: parent.height; radius: 1.5; color: Theme.tertiary }
            StyledWords {
                id: words
                x: 14
                width: parent.width - x
                drawn: ChatText.thought(line.text, Theme.values)
                spacing: 4
                font.pixelSize: 13
                color: Theme.secondary
            }
        }
    }
}
