import QtQuick
import Pellar.Chat
import Pellar.Themes

// A chat with every kind of line, its cards opened, and a chat where nothing was said yet.
Item {
    width: 1560
    height: 2000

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
        Repeater { model: chat.questions; AskingCard { required property var modelData; width: parent.width; pending: modelData } }
        KeyBlockCard {
            width: parent.width
            detail: "AI Models"
            block: ({
                title: "Anthropic's key isn't working",
                closing: "Not Now",
                rows: [{ useTitle: "Use GPT (OpenAI)", advice: "Ada is set to use Opus, which can't be used until Anthropic's key is replaced. GPT (OpenAI) is your backup for it. Use it to continue?" }]
            })
        }
        KeyBlockCard {
            width: parent.width
            detail: "AI Models"
            block: ({
                title: "2 provider keys aren't working",
                closing: "OK",
                rows: [
                    { heading: "Google · Image", symbol: "photo", useTitle: "Use Draw (OpenAI)", advice: "Paint, your default for images, can't be used until Google's key is replaced. Draw (OpenAI) is your backup for it." },
                    { heading: "Anthropic · Text", symbol: "text.bubble", useTitle: "", advice: "Opus can't be used until Anthropic's key is replaced. You have no backup for it." }
                ]
            })
        }
        DefaultsBackCard {
            width: parent.width
            asked: ({
                title: "Anthropic is available again",
                advice: "Opus (Anthropic), your usual default for text, can be used again; GPT (OpenAI) has been the default in its place. Switch back, or keep the backup as your new default?",
                switching: "Switch Back to Opus",
                keeping: "Keep GPT as Default"
            })
        }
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
        y: 1570
        width: 780
        height: 430
        lines: ChatLines { }
        partner: "Ada"
        greeting: ({ symbol: "bubble.left.fill", words: "A new chat with Ada. Type below to begin." })
        background: ground
    }
}
