import QtQuick
import Pellar.Chat
import Pellar.Themes
import Pellar.Window

// The Chief of Staff's main chat, with the box to write in below it.
Item {
    id: view

    required property Item background // what the transcript's top fades into

    ChiefChat { id: chief }
    Words {
        anchors.centerIn: parent
        text: chief.failure
        color: Theme.secondary
    }
    Loader {
        anchors { fill: parent; leftMargin: 20; rightMargin: 20; bottomMargin: 20 }
        active: chief.chat !== null
        sourceComponent: Item {
            readonly property Conversation chat: chief.chat

            ChatEntries {
                anchors { top: parent.top; bottom: box.top; bottomMargin: 12; horizontalCenter: parent.horizontalCenter }
                width: box.width
                lines: parent.chat.lines
                isBusy: parent.chat.isBusy
                partner: parent.chat.partner
                greeting: parent.chat.greeting
                pending: parent.chat.approvals.pending
                failure: parent.chat.failure
                work: parent.chat.isBusy ? WorkingBox.Working : WorkingBox.Away
                note: parent.chat.workingNote
                background: view.background
                onAnswered: (id, answer) => parent.chat.answer(id, answer)
            }
            ChatBox {
                id: box
                anchors { bottom: parent.bottom; horizontalCenter: parent.horizontalCenter }
                width: Math.min(parent.width, 820)
                focus: true
                placeholder: "Message " + parent.chat.partner
                isBusy: parent.chat.isBusy
                canStop: true
                returned: parent.chat.unsent
                commands: () => parent.chat.slashItems()
                onSend: (text, files) => parent.chat.send(text, files)
                onStop: parent.chat.stop()
            }
        }
    }
}
