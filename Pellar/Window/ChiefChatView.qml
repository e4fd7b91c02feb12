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
            id: page

            readonly property Conversation chat: chief.chat
            readonly property bool isActive: Window.active

            onIsActiveChanged: if (isActive) chat.refresh() // it may have gone on in another window
            Connections {
                target: page.chat
                function onFailureChanged() { page.chat.lookIntoFailure() }
            }

            ChatEntries {
                anchors { top: parent.top; bottom: box.top; bottomMargin: 12; horizontalCenter: parent.horizontalCenter }
                width: box.width
                lines: page.chat.lines
                isBusy: page.chat.isBusy
                partner: page.chat.partner
                greeting: page.chat.greeting
                pending: page.chat.approvals.pending
                failure: page.chat.failure
                work: page.chat.isBusy ? WorkingBox.Working : WorkingBox.Away
                note: page.chat.workingNote
                background: view.background
                onAnswered: (id, answer) => page.chat.answer(id, answer)

                Loader {
                    width: parent.width
                    active: page.chat.keyBlock !== undefined
                    visible: active
                    sourceComponent: KeyBlockCard {
                        block: page.chat.keyBlock
                        detail: "AI Models"
                        onUse: row => page.chat.useBackup(row)
                        onClosed: page.chat.closeKeyBlock()
                    }
                }
                Loader {
                    width: parent.width
                    active: page.chat.defaultsBack !== undefined
                    visible: active
                    sourceComponent: DefaultsBackCard {
                        asked: page.chat.defaultsBack
                        onSettled: switchesBack => page.chat.settleDefaults(switchesBack)
                    }
                }
            }
            ChatBox {
                id: box
                anchors { bottom: parent.bottom; horizontalCenter: parent.horizontalCenter }
                width: Math.min(parent.width, 820)
                focus: true
                placeholder: "Message " + page.chat.partner
                isBusy: page.chat.isBusy
                canStop: true
                returned: page.chat.unsent
                commands: () => page.chat.slashItems()
                onSend: (text, files) => page.chat.send(text, files)
                onStop: page.chat.stop()
            }
        }
    }
}
