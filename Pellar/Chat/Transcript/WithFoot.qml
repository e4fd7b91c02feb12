import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// A message, and under it how long ago it was written and a button that copies it.
Item {
    id: message

    enum Showing { Always, UnderPointer, Never }

    required property var entry // a LiveItem. While it grows, its text is read only where it is drawn
    readonly property date at: entry.at
    property bool isMine
    property int showing: WithFoot.UnderPointer
    // Whoever goes through the chat without seeing it hears the messages by their buttons.
    readonly property string spoken: SpokenWords.areHeard && showing !== WithFoot.Never ? (isMine ? "You said: " : "") + ChatText.spoken(entry.text) : ""
    default property alias said: content.data

    implicitHeight: content.height + 5 + foot.height

    Item {
        x: message.isMine ? parent.width - width : 0
        width: Math.max(content.width, foot.width)
        height: parent.height

        HoverHandler { id: hover } // around them all: what only lies behind a text isn't told of the pointer
        Item {
            id: content
            x: message.isMine ? parent.width - width : 0
            width: childrenRect.width
            height: childrenRect.height
        }
        Row {
            id: foot
            x: message.isMine ? parent.width - width + 5 : -5
            y: content.height + 5
            spacing: 4
            layoutDirection: message.isMine ? Qt.RightToLeft : Qt.LeftToRight
            opacity: message.showing === WithFoot.Always || (message.showing === WithFoot.UnderPointer && (hover.hovered || copying.visualFocus)) ? 1 : 0
            enabled: message.showing !== WithFoot.Never
            Behavior on opacity { Fade { response: Motion.small } }

            CopyButton {
                id: copying
                words: message.showing === WithFoot.Never ? "" : message.entry.text
                font.pixelSize: 12
                ink: Theme.secondary
                Accessible.description: message.spoken
            }
            Words {
                id: ago
                property date now: new Date()
                anchors.verticalCenter: parent.verticalCenter
                visible: !isNaN(message.at)
                text: visible ? ChatText.ago(message.at, now) : ""
                font.pixelSize: 12
                color: Theme.secondary
                Timer { interval: 30000; repeat: true; triggeredOnStart: true; running: ago.visible; onTriggered: ago.now = new Date() }
            }
        }
    }
}
