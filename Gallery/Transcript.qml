import QtQuick
import Pellar.Chat
import Pellar.Themes

// A chat with every kind of line, its cards opened, and a chat where nothing was said yet.
Item {
    width: 1560
    height: 1700

    ThemeBackground { id: ground; anchors.fill: parent; isBehindChat: true }
    ChatEntries {
        width: 780
        height: parent.height
        lines: chat.lines
        voices: chat.voices
        background: ground
        finding: "page"
    }
    Column {
        x: 800
        y: 20
        width: 740
        spacing: 14

        ActivityCard { width: parent.width; activity: chat.activity; isOpen: true; opened: ({ 3: true, 5: true, 6: true }) }
        QuestionCard { width: parent.width; pending: chat.questions[0] }
        QuestionCard { width: parent.width; pending: chat.questions[1] }
        ChatCard {
            width: parent.width
            symbol: "exclamationmark.triangle"
            title: "That didn't go through"
            detail: "The provider didn't answer. Send the message again, or choose another model."
        }
        Row {
            spacing: 14
            Repeater {
                model: [WorkingBox.Working, WorkingBox.Done]
                WorkingBox { required property int modelData; width: 300; stage: modelData }
            }
        }
    }
    ChatEntries {
        x: 780
        y: 1100
        width: 780
        height: 600
        lines: ChatLines { }
        partner: "Ada"
        greeting: ({ symbol: "bubble.left.fill", words: "A new chat with Ada. Type below to begin." })
        background: ground
    }
}
